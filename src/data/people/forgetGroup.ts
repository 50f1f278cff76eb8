import type { Id } from '@/common/ids'
import { database } from '@/db/session'
import { deleteReply } from '../chats/conversations'
import { deleteMessage } from '../messages/messages'
import { deleteGroup } from './groups'

/** The user has left a group or ended it: its chat goes with it. */
export function forgetGroup(id: Id, db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    await deleteGroup(id, tx)
    await deleteReply(id, 3, tx)
    await deleteMessage(id, 3, tx)
  })
}
