import { Refusal } from '../refusal'

const LOCK_MS = 15 * 60_000
const MOST_WRONG = 5

const wrong = new Map<string, { times: number, until: number }>()

/** Whoever guesses has five tries; then the account rests for a quarter of an hour. */
export function mayTry(account: string): void {
  const tries = wrong.get(account)
  if (tries && tries.until < Date.now())
    wrong.delete(account)
  else if (tries && tries.times >= MOST_WRONG)
    throw new Refusal(`密码错误次数过多，请${Math.ceil((tries.until - Date.now()) / 60_000)}分钟后再试`)
}

export function triedWrong(account: string): void {
  wrong.set(account, { times: (wrong.get(account)?.times ?? 0) + 1, until: Date.now() + LOCK_MS })
}

export function forgetTries(account: string): void {
  wrong.delete(account)
}

export function forgetAllTries(): void {
  wrong.clear()
}
