import type { MessageRow } from '../types'
import type { Id } from '@/common/ids'
import { GroupTable } from '@/db/contactTables'
import { MessageTable } from '@/db/messageTables'
import { insert, insertNew } from '@/db/records'
import { database } from '@/db/session'
import { ACTION } from '@/wire/packets'
import { inChat } from '../chats/chatFilter'
import { deleteReply, editReply } from '../chats/conversations'
import { touchChats } from '../chats/touchChats'
import { deleteMessage } from '../messages/messages'
import { deleteGroup } from './groups'

/**
 * The user turns out not to be in a group any more: what was said there stays to be read, under a name also when the
 * group's own never came.
 */
export function loseGroup(id: Id, db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    await insertNew(GroupTable, [{ id, name: '群聊' }], tx)
    await deleteGroup(id, tx)
    await editReply({ type: 'group', sender: Number(id) }, { remove: 1 }, tx)
  })
}

/**
 * The user has left a group or ended it: its chat goes with it. When that is heard of late, what was said there `since`
 * stays: the user has come back.
 */
export function forgetGroup(id: Id, db = database(), since = Number.MAX_SAFE_INTEGER): Promise<void> {
  return db.transaction(async (tx) => {
    const { sql, values } = inChat({ type: 'group', id: Number(id) }, tx.userId)
    const later = await tx.all<MessageRow>(`SELECT * FROM Messages WHERE ${sql} AND timestamp > ?`, [...values, since])
    await deleteGroup(id, tx)
    await deleteReply(id, ACTION.groupMessage, tx)
    await deleteMessage(id, ACTION.groupMessage, tx)
    await insert(MessageTable, later, tx)
    await touchChats(later, tx)
  })
}
