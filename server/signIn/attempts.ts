import { now } from '../clock'
import { Refusal } from '../refusal'

const LOCK_MS = 15 * 60_000
const MOST_WRONG = 5

const wrong = new Map<string, { times: number, until: number }>()

/** Whoever guesses has five tries; then what `subject` names rests for a quarter of an hour. */
export function judge(subject: string, isRight: boolean, refusal: string): void {
  const tries = wrong.get(subject)
  const counts = tries && tries.until > now()
  if (counts && tries.times >= MOST_WRONG)
    throw new Refusal(`错误次数过多，请${Math.ceil((tries.until - now()) / 60_000)}分钟后再试`)
  if (isRight)
    return forgetTries(subject)
  wrong.set(subject, { times: (counts ? tries.times : 0) + 1, until: now() + LOCK_MS })
  throw new Refusal(refusal)
}

export function forgetTries(subject: string): void {
  wrong.delete(subject)
}

export function forgetAllTries(): void {
  wrong.clear()
}
