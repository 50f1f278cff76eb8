import type { Id } from '@/common/ids'
import { GroupTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { insertMissingRows } from '@/db/queries'
import { ACTION } from '@/wire/packets'
import { editReply } from '../chats/conversations'
import { deleteChat } from '../messages/deleteChat'
import { deleteGroup } from './groups'

/** Marks a group and its chat as ended but keeps the messages. A group that was never loaded is saved as "群聊". */
export function markGroupChatEnded(id: Id, db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    await insertMissingRows(GroupTable, [{ id, name: '群聊' }], tx)
    await deleteGroup(id, tx)
    await editReply({ type: 'group', sender: Number(id) }, { remove: 1 }, tx)
  })
}

/**
 * Deletes the chat and messages of a group that the user has left or that was disbanded. Messages after the time
 * `since` stay with their chat, because they show that the user has joined again.
 */
export function deleteGroupChatAfterLeaving(id: Id, db = database(), since = Number.MAX_SAFE_INTEGER): Promise<void> {
  return db.transaction(async (tx) => {
    await deleteGroup(id, tx)
    await deleteChat(id, ACTION.groupMessage, tx, since)
  })
}
