const MAX_PARALLEL = 4

/** Icons and sounds. Their names don't change with their content, so the cache may hold those of an older version. */
const isStaticFile = (part: string) => part.startsWith('static/')

/** Loads all parts of the app into the browser's cache. `base` is the URL of the app. */
async function fetchParts(base: string): Promise<void> {
  const parts: string[] = await (await fetch(`${base}parts.json`)).json()
  const next = async (): Promise<void> => {
    const part = parts.pop()
    if (!part)
      return
    const response = await fetch(base + part, { priority: 'low', cache: isStaticFile(part) ? 'reload' : 'default' })
    await response.blob()
    // An HTML page comes from a proxy and isn't the file.
    if (!response.ok || response.headers.get('content-type')?.startsWith('text/html'))
      throw new Error(`${part} is missing`)
    return next()
  }
  await Promise.all(Array.from({ length: MAX_PARALLEL }, next))
}

/** Starts loading when the page sends the app's URL, and replies whether all parts were loaded. */
globalThis.onmessage = ({ data: base }: MessageEvent<string>) => fetchParts(base).then(() => postMessage(true), () => postMessage(false))
