const MAX_PARALLEL = 4

/** Fetches all scripts of the app at this URL. */
async function fetchScripts(base: string): Promise<void> {
  const parts: string[] = await (await fetch(`${base}parts.json`)).json()
  const next = async (): Promise<void> => {
    const part = parts.pop()
    if (!part)
      return
    const response = await fetch(base + part, { priority: 'low' })
    await response.blob()
    // A proxy may have answered.
    if (!response.ok || response.headers.get('content-type')?.startsWith('text/html'))
      throw new Error(`${part} is missing`)
    return next()
  }
  await Promise.all(Array.from({ length: MAX_PARALLEL }, next))
}

/** Reports whether all scripts are cached. */
globalThis.onmessage = ({ data: base }: MessageEvent<string>) => fetchScripts(base).then(() => postMessage(true), () => postMessage(false))
