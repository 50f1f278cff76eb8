import type { PendingWrite } from './pendingWrites'
import type { Attempt } from './write'
import { restoreLostAttempts } from './pendingWrites'
import { ALREADY_DONE } from './repeatDialogs'
import { undefinedIfRefused } from './write'

/** Returns the write to send. If its content equals that of an earlier attempt, it gets the same idempotency key. */
export function reuseEarlierKey({ newWrite, lostAttempts }: Pick<Attempt<unknown>, 'newWrite' | 'lostAttempts'>): PendingWrite {
  const same = lostAttempts.find(({ isSame }) => isSame)
  return same ? { ...newWrite, number: same.number, at: same.at, page: same.page } : newWrite
}

async function findExistingRecord<Result>({ server, findExisting, lostAttempts }: Attempt<Result>) {
  for (const earlier of findExisting ? lostAttempts : []) {
    const existing = await undefinedIfRefused(server, findExisting!(earlier))
    if (existing)
      return { earlier, existing }
  }
}

/**
 * What to do after earlier attempts: return the `result` of one that has worked, or send `write`. With a `question`, the
 * user chooses.
 */
export interface NextStep<Result> {
  question?: string
  result?: Result
  write: PendingWrite
}

export async function checkEarlierAttempts<Result extends object>(attempt: Attempt<Result>): Promise<NextStep<Result>> {
  const { server, newWrite, lostAttempts } = attempt
  const found = await findExistingRecord(attempt).finally(() => restoreLostAttempts(server.owner, lostAttempts))
  if (!found)
    return { write: reuseEarlierKey(attempt) }
  const { earlier: { isRetry }, existing } = found
  const { question = isRetry ? '' : ALREADY_DONE, ...result } = existing
  // A retry must not create a second record: with the earlier key, the server can prevent that.
  return { question, result: { ...server.success, ...result }, write: isRetry ? reuseEarlierKey(attempt) : newWrite }
}
