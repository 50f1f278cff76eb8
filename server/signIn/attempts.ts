import { now } from '../clock'
import { Refusal } from '../refusal'

const LOCK_MS = 15 * 60_000
const MAX_WRONG_ATTEMPTS = 5

const wrongAttempts = new Map<string, { times: number, until: number }>()

/**
 * Throws while `subject`, such as an account or a verification code, is locked: for 15 minutes after five wrong
 * attempts. Otherwise returns the number of wrong attempts so far.
 */
export function ensureNotLocked(subject: string): number {
  const attempts = wrongAttempts.get(subject)
  if (!attempts || attempts.until <= now())
    return 0
  if (attempts.times >= MAX_WRONG_ATTEMPTS)
    throw new Refusal(`错误次数过多，请${Math.ceil((attempts.until - now()) / 60_000)}分钟后再试`)
  return attempts.times
}

/**
 * Throws `refusal` if an attempt was wrong, and counts it: five wrong attempts lock `subject` for 15 minutes. While
 * it's locked, throws for right attempts, too; otherwise a right one clears the count.
 */
export function ensureRightAndNotLocked(subject: string, isRight: boolean, refusal: string): void {
  const times = ensureNotLocked(subject)
  if (isRight)
    return void wrongAttempts.delete(subject)
  wrongAttempts.set(subject, { times: times + 1, until: now() + LOCK_MS })
  throw new Refusal(refusal)
}

/** Clears the wrong attempts of all subjects that start with `prefix`, such as those of one user on several devices. */
export function clearAttemptsByPrefix(prefix: string): void {
  for (const key of wrongAttempts.keys()) {
    if (key.startsWith(prefix))
      wrongAttempts.delete(key)
  }
}

export function clearAllAttempts(): void {
  wrongAttempts.clear()
}
