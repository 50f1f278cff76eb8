import { now } from '../clock'
import { Refusal } from '../refusal'

const LOCK_MS = 15 * 60_000
const MOST_WRONG = 5

const wrong = new Map<string, { times: number, until: number }>()

/** After five wrong tries, what `subject` names is locked for a quarter of an hour. Returns the wrong tries that count. */
export function ensureNotLocked(subject: string): number {
  const tries = wrong.get(subject)
  if (!tries || tries.until <= now())
    return 0
  if (tries.times >= MOST_WRONG)
    throw new Refusal(`错误次数过多，请${Math.ceil((tries.until - now()) / 60_000)}分钟后再试`)
  return tries.times
}

export function judge(subject: string, isRight: boolean, refusal: string): void {
  const times = ensureNotLocked(subject)
  if (isRight)
    return void wrong.delete(subject)
  wrong.set(subject, { times: times + 1, until: now() + LOCK_MS })
  throw new Refusal(refusal)
}

/** Forgets the wrong tries at everything that `subject` begins. */
export function forgetTries(subject: string): void {
  for (const key of wrong.keys()) {
    if (key.startsWith(subject))
      wrong.delete(key)
  }
}

export function forgetAllTries(): void {
  wrong.clear()
}
