const AT_ONCE = 4

/** Fetches all parts of the app that stands at the given address. */
async function fetchParts(base: string): Promise<void> {
  const parts: string[] = await (await fetch(`${base}parts.json`)).json()
  const next = async (): Promise<void> => {
    const part = parts.pop()
    if (!part)
      return
    await (await fetch(base + part, { priority: 'low' })).blob()
    return next()
  }
  await Promise.all(Array.from({ length: AT_ONCE }, next))
}

/** Answers whether the browser holds them now. */
globalThis.onmessage = ({ data: base }: MessageEvent<string>) => fetchParts(base).then(() => postMessage(true), () => postMessage(false))
