interface InFlight {
  content: string
  /** Resolves to undefined when the user must be asked first. */
  result: Promise<object | undefined>
}

const requests = new Map<string, InFlight>()

export const isInFlight = (key: string): boolean => requests.has(key)

/** Returns the result of an equal request in flight, if any. Waits until a different one has finished. */
export async function joinInFlight<Result extends object>(key: string, content: string): Promise<Result | undefined> {
  for (let other = requests.get(key); other; other = requests.get(key)) {
    const isSame = other.content === content
    const result = isSame ? await other.result : await other.result.catch(() => {})
    if (isSame && result)
      return result as Result
  }
}

/** Lets equal requests join this one until it has finished. */
export async function trackInFlight<Result extends object>(key: string, content: string, result: Promise<Result | undefined>): Promise<Result | undefined> {
  requests.set(key, { content, result })
  try {
    return await result
  }
  finally {
    requests.delete(key)
  }
}
