/** Wraps an async function: calls during a run share one run after it, which sees the latest changes. */
export function mergeQueuedRuns(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined
  let next: Promise<void> | undefined

  function start(): Promise<void> {
    next = undefined
    running = work().finally(() => running = undefined)
    return running
  }

  return () => {
    if (next)
      return next
    if (!running)
      return start()
    next = running.then(start, start)
    return next
  }
}
