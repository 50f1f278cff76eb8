import type { PendingWrite } from './pendingWrites'
import type { Attempt } from './write'
import { restoreLost } from './pendingWrites'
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

/** Either what is to be sent or the answer of an earlier attempt that has worked. With a question the user decides between the two. */
export interface Settled<Answer> {
  question?: string
  answer?: Answer
  write: PendingWrite
}

export async function settleEarlier<Answer extends object>(attempt: Attempt<Answer>): Promise<Settled<Answer>> {
  const { server, fresh, lost } = attempt
  const found = await findFirst(attempt).finally(() => restoreLost(server.owner, lost))
  if (!found)
    return { write: repeatEqual(attempt) }
  const { earlier: { isRetry }, existing } = found
  const { question = isRetry ? '' : DONE_BEFORE, ...answer } = existing
  // Nobody wants two of a retry: its old key lets the server make sure of one.
  return { question, answer: { ...server.success, ...answer }, write: isRetry ? repeatEqual(attempt) : fresh }
}
