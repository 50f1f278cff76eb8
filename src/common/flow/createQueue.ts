/** Returns a function that queues async functions: each starts when the one before has ended, even if that failed. */
export function createQueue() {
  let lastTask: Promise<unknown> = Promise.resolve()
  return function enqueue<T>(work: () => Promise<T>): Promise<T> {
    const result = lastTask.then(work)
    lastTask = result.catch(() => {})
    return result
  }
}
