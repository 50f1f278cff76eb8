/** Merges calls of an async function: those during a run share one following run, which includes the latest changes. */
export function mergeRuns(work: () => Promise<void>): () => Promise<void> {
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
