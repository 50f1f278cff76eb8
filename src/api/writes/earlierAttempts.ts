import type { EarlierAttempt, PendingWrite } from './pendingWrites'
import type { Attempt } from './write'
import { putBackEarlierAttempts } from './pendingWrites'
import { ALREADY_DONE_QUESTION } from './repeatDialogs'
import { undefinedIfRefused } from './write'

/** Returns the write to send. If its content equals that of an earlier attempt, it gets the same idempotency key. */
export function withEarlierKey(newWrite: PendingWrite, earlierAttempts: EarlierAttempt[]): PendingWrite {
  const sameAttempt = earlierAttempts.find(({ isSame }) => isSame)
  return sameAttempt ? { ...newWrite, number: sameAttempt.number, at: sameAttempt.at, page: sameAttempt.page } : newWrite
}

async function findExistingRecord<Result>({ server, findExisting, earlierAttempts }: Attempt<Result>) {
  for (const earlier of findExisting ? earlierAttempts : []) {
    const existing = await undefinedIfRefused(server, findExisting!(earlier))
    if (existing)
      return { earlier, existing }
  }
}

/**
 * What to do after earlier attempts: return the `result` of one that has worked, or send `write`. With a `question`,
 * the user chooses.
 */
export interface NextStep<Result> {
  question?: string
  result?: Result
  write: PendingWrite
}

export async function decideWhetherToSend<Result extends object>(attempt: Attempt<Result>): Promise<NextStep<Result>> {
  const { server, newWrite, earlierAttempts } = attempt
  const match = await findExistingRecord(attempt).finally(() => putBackEarlierAttempts(server.owner, earlierAttempts))
  if (!match)
    return { write: withEarlierKey(newWrite, earlierAttempts) }
  const { earlier: { isRetry }, existing } = match
  const { question = isRetry ? '' : ALREADY_DONE_QUESTION, ...result } = existing
  // On a retry that the user has confirmed, the earlier idempotency key lets the server prevent a second record.
  return { question, result: { ...server.success, ...result }, write: isRetry ? withEarlierKey(newWrite, earlierAttempts) : newWrite }
}
