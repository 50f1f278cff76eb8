/** One run at a time: whoever asks while it runs shares the one that follows, which sees what they have changed. */
export function shareRuns(work: () => Promise<void>): () => Promise<void> {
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
