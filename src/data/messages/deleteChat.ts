import type { MessageRow } from '../types'
import type { Id } from '@/common/ids'
import { database } from '@/db/currentDatabase'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/queries'
import { createChatMessagesClause } from '../chats/chatFilter'
import { createChatReference } from '../chats/chatReference'
import { deleteReply } from '../chats/conversations'
import { upsertChatsFromMessages } from '../chats/upsertChatsFromMessages'
import { deleteMessage } from './messages'

/**
 * Deletes a chat and its messages. Messages after the time `since` stay with their chat, because they show that it has
 * begun again.
 */
export function deleteChat(peer: Id, action: Id, db = database(), since = Number.MAX_SAFE_INTEGER): Promise<void> {
  return db.transaction(async (tx) => {
    const { sql, values } = createChatMessagesClause(createChatReference(peer, action), tx.userId)
    const later = await tx.all<MessageRow>(`SELECT * FROM Messages WHERE ${sql} AND timestamp > ?`, [...values, since])
    await deleteReply(peer, action, tx)
    await deleteMessage(peer, action, tx)
    await insert(MessageTable, later, tx)
    await upsertChatsFromMessages(later, tx)
  })
}
