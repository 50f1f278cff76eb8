import { now } from './clock'

/** Longer than an app repeats a request under its number */
const KEPT_MS = 15 * 60_000

interface Answered {
  answer: Promise<unknown>
  at: number
}

const known = new Map<string, Answered>()

function forgetOld(): void {
  for (const [key, { at }] of known) {
    if (now() - at < KEPT_MS)
      return
    known.delete(key)
  }
}

/**
 * A request that comes again under the same number, because its answer was lost, gets the first success and isn't
 * carried out a second time. After a refusal nothing was done: it is tried anew.
 */
export async function once<T>(key: string | undefined, work: () => Promise<T>): Promise<T> {
  if (!key)
    return work()
  forgetOld()
  const first = known.get(key)
  if (first) {
    try {
      return await first.answer as T
    }
    catch {
      return once(key, work)
    }
  }
  const answer = work()
  known.set(key, { answer, at: now() })
  answer.catch(() => known.delete(key))
  return answer
}

export const forgetAnswers = (): void => known.clear()
