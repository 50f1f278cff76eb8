/**
 * Runs `work`, which must call `onProgress` whenever data arrives. After `ms` without progress, aborts its signal and
 * rejects.
 */
export async function withStallTimeout<Result>(ms: number, work: (onProgress: () => void, signal: AbortSignal) => Promise<Result>): Promise<Result> {
  const controller = new AbortController()
  const stalled = new Promise<never>((_, reject) => controller.signal.addEventListener('abort', () => reject(new Error('nothing moves any more'))))
  let timer: ReturnType<typeof setTimeout>
  function onProgress() {
    clearTimeout(timer)
    timer = setTimeout(() => controller.abort(), ms)
  }
  onProgress()
  try {
    return await Promise.race([work(onProgress, controller.signal), stalled])
  }
  finally {
    clearTimeout(timer!)
  }
}
