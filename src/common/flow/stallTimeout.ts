/** Runs work that calls `onProgress` whenever data has moved, and aborts it when there was none for `ms`. */
export async function withStallTimeout<Result>(ms: number, work: (onProgress: () => void, signal: AbortSignal) => Promise<Result>): Promise<Result> {
  const end = new AbortController()
  const stopped = new Promise<never>((_, reject) => end.signal.addEventListener('abort', () => reject(new Error('nothing moves any more'))))
  let watch: ReturnType<typeof setTimeout>
  function onProgress() {
    clearTimeout(watch)
    watch = setTimeout(() => end.abort(), ms)
  }
  onProgress()
  try {
    return await Promise.race([work(onProgress, end.signal), stopped])
  }
  finally {
    clearTimeout(watch!)
  }
}
