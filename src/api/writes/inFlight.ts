interface InFlight {
  content: string
  answer: Promise<object>
}

const requests = new Map<string, InFlight>()

export const isInFlight = (key: string): boolean => requests.has(key)

/** Returns the answer to an equal request in flight, or nothing. Waits until a changed one is answered. */
export async function joinInFlight<Answer extends object>(key: string, content: string): Promise<Answer | undefined> {
  for (let other = requests.get(key); other; other = requests.get(key)) {
    if (other.content === content)
      return other.answer as Promise<Answer>
    await other.answer.catch(() => {})
  }
}

/** Lets equal requests join this one until it is answered. */
export async function trackInFlight<Answer extends object>(key: string, content: string, answer: Promise<Answer>): Promise<Answer> {
  requests.set(key, { content, answer })
  try {
    return await answer
  }
  finally {
    requests.delete(key)
  }
}
