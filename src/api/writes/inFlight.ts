interface InFlight {
  content: string
  /** The response, or undefined if the request wasn't sent because the user must be asked first */
  result: Promise<object | undefined>
}

const requests = new Map<string, InFlight>()

export const isInFlight = (key: string): boolean => requests.has(key)

/**
 * Returns the result of the request in flight with this key, if its content is the same. Otherwise, waits until that
 * request has finished, and returns undefined.
 */
export async function awaitInFlight<Result extends object>(key: string, content: string): Promise<Result | undefined> {
  for (let other = requests.get(key); other; other = requests.get(key)) {
    const isSame = other.content === content
    const result = isSame ? await other.result : await other.result.catch(() => {})
    if (isSame && result)
      return result as Result
  }
}

/** Registers a request, so that equal ones join it until it has finished. */
export async function trackInFlight<Result extends object>(key: string, content: string, result: Promise<Result | undefined>): Promise<Result | undefined> {
  requests.set(key, { content, result })
  try {
    return await result
  }
  finally {
    requests.delete(key)
  }
}
