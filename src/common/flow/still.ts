/** Ends work in which nothing has moved for the time: it calls `moved` with each step, and its signal tells it to stop. */
export async function untilStill<Result>(ms: number, work: (moved: () => void, signal: AbortSignal) => Promise<Result>): Promise<Result> {
  const end = new AbortController()
  const stopped = new Promise<never>((_, reject) => end.signal.addEventListener('abort', () => reject(new Error('nothing moves any more'))))
  let watch: ReturnType<typeof setTimeout>
  function moved() {
    clearTimeout(watch)
    watch = setTimeout(() => end.abort(), ms)
  }
  moved()
  try {
    return await Promise.race([work(moved, end.signal), stopped])
  }
  finally {
    clearTimeout(watch!)
  }
}
