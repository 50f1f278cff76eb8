/**
 * Calls `apply` with the responses of tracked requests, except those that arrive after the response to a later request.
 */
export function createLatestResponseHandler<Answer>(apply: (answer: Answer) => void) {
  let [lastStarted, ignoredUpTo] = [0, 0]
  return {
    async track(request: Promise<Answer>): Promise<void> {
      const requestNumber = ++lastStarted
      const response = await request
      if (requestNumber <= ignoredUpTo)
        return
      ignoredUpTo = requestNumber
      apply(response)
    },
    /**
     * To be called when the data has changed: ignores the responses of all requests that are still running. Returns
     * whether the latest request is still running or has failed, so that the caller can request again.
     */
    invalidate(): boolean {
      const hadRunning = lastStarted > ignoredUpTo
      ignoredUpTo = lastStarted
      return hadRunning
    },
  }
}
