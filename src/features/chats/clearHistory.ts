import type { Id } from '@/common/ids'
import { setReplyBadge } from '@/data/conversations'
import { deleteMessage } from '@/data/messages'
import { database } from '@/db/session'

/** Forgets on this device what was said in a chat; the chat itself stays in the list, with nothing left to read. */
export function clearHistory(peer: Id, action: Id): Promise<void> {
  return database().transaction(async (tx) => {
    await deleteMessage(peer, action, tx)
    await setReplyBadge(peer, action, tx)
  })
}
