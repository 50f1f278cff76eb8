/**
 * Answers overtake each other. What is asked through it is taken as it comes, but never after the answer to a later
 * question.
 */
export function newest<Answer>(take: (answer: Answer) => void) {
  let [asked, taken] = [0, 0]
  return {
    async from(question: Promise<Answer>): Promise<void> {
      const own = ++asked
      const answer = await question
      if (own <= taken)
        return
      taken = own
      take(answer)
    },
    /** Something has changed since it was asked about. Answers whether an answer was still to come: then it is time to ask anew. */
    outdate(): boolean {
      const waits = asked > taken
      taken = asked
      return waits
    },
  }
}
