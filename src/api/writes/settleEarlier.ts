import type { PendingWrite } from './pendingWrites'
import type { Attempt } from './write'
import { removeLostAttempts } from './pendingWrites'
import { DONE_BEFORE } from './question'
import { unlessRefused } from './write'

/** The same content again goes under the key of its first attempt. */
export function repeatEqual({ fresh, lost }: Pick<Attempt<unknown>, 'fresh' | 'lost'>): PendingWrite {
  const same = lost.find(({ isSame }) => isSame)
  return same ? { ...fresh, number: same.number, at: same.at, page: same.page } : fresh
}

async function findFirst<Answer>({ server, findExisting, lost }: Attempt<Answer>) {
  for (const earlier of findExisting ? lost : []) {
    const existing = await unlessRefused(server, findExisting!(earlier))
    if (existing)
      return { earlier, existing }
  }
}

/** Returns the answer of an earlier attempt that has worked, unless the user wants another; otherwise what is to be sent. */
export async function settleEarlier<Answer extends object>(attempt: Attempt<Answer>): Promise<{ answer: Answer } | { write: PendingWrite }> {
  const { server, questions, fresh } = attempt
  const found = await findFirst(attempt)
  if (!found)
    return { write: repeatEqual(attempt) }
  const { earlier: { isRetry }, existing } = found
  const { question = isRetry ? '' : DONE_BEFORE, ...answer } = existing
  const isWanted = !!question && await questions.askToRepeat(question)
  if (isWanted === undefined)
    throw server.cancelled()
  removeLostAttempts(server.owner, fresh.what)
  if (!isWanted)
    return { answer: { ...server.success, ...answer } }
  // Nobody wants two of a retry: its old key lets the server make sure of one.
  return { write: isRetry ? repeatEqual(attempt) : fresh }
}
