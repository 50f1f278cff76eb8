interface InFlight {
  content: string
  /** Nothing when the user must be asked first */
  answer: Promise<object | undefined>
}

const requests = new Map<string, InFlight>()

export const isInFlight = (key: string): boolean => requests.has(key)

/** Returns the response to an equal request in flight, if any. Waits until a different one has finished. */
export async function joinInFlight<Answer extends object>(key: string, content: string): Promise<Answer | undefined> {
  for (let other = requests.get(key); other; other = requests.get(key)) {
    const isSame = other.content === content
    const answer = isSame ? await other.answer : await other.answer.catch(() => {})
    if (isSame && answer)
      return answer as Answer
  }
}

/** Lets equal requests join this one until it has finished. */
export async function trackInFlight<Answer extends object>(key: string, content: string, answer: Promise<Answer | undefined>): Promise<Answer | undefined> {
  requests.set(key, { content, answer })
  try {
    return await answer
  }
  finally {
    requests.delete(key)
  }
}
