/** Applies responses as they arrive, but ignores one if the response to a later request has arrived before. */
export function applyLatestOnly<Answer>(apply: (answer: Answer) => void) {
  let [started, latest] = [0, 0]
  return {
    async track(question: Promise<Answer>): Promise<void> {
      const own = ++started
      const answer = await question
      if (own <= latest)
        return
      latest = own
      apply(answer)
    },
    /**
     * Ignores the responses of all running requests, because the data has changed. Returns whether there were any, so
     * that the caller can request again.
     */
    invalidate(): boolean {
      const waits = started > latest
      latest = started
      return waits
    },
  }
}
