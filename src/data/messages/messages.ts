import type { ChatappendixRow, ChatKey, MessageRow, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { Database } from '@/db/database'
import type { UpdateValues } from '@/db/queries'
import type { Action } from '@/wire/packets'
import { serverNow } from '@/common/time/serverTime'
import { DAY_MS } from '@/common/time/time'
import { database } from '@/db/currentDatabase'
import { ChatappendixTable, MessageTable } from '@/db/messageTables'
import { insert, insertIfNew, remove, selectFirst, update } from '@/db/queries'
import { ACTION } from '@/wire/packets'
import { createChatMessagesClause } from '../chats/chatFilter'
import { chatOf, createChatKey } from '../chats/chatKind'
import { updateBadges } from '../chats/updateChatSummaries'
import { addMissingQuotes } from './earlyReplies'

const GROUP_MESSAGES_DAYS = 60
const GROUP_NOTICES_DAYS = 10

/** Saves a message unless it is stored already, and returns its local id. */
export async function insertMessage(message: NewMessage, db = database()): Promise<number> {
  return await insertIfNew(MessageTable, [message], db)
    ?? (await selectFirst(MessageTable, { messageId: message.messageId }, db) as MessageRow).id
}

/** Saves the local file of a message and returns the id for the message's `appendixId`. */
export async function insertFile(file: Omit<ChatappendixRow, 'id'>, db = database()): Promise<number> {
  return (await insert(ChatappendixTable, [file], db))!
}

/** Updates the latest message of a chat in the chat list. Returns false if the list lacks the chat. */
export async function updateLatestMessage({ type, id }: ChatKey, db = database()): Promise<boolean> {
  const { sql, values } = createChatMessagesClause({ type, id }, db.userId)
  const { changes } = await db.run(`UPDATE Replys SET (messageId, updatetime) = (SELECT messageId, timestamp FROM Messages WHERE ${sql} ORDER BY timestamp DESC, id DESC LIMIT 1)
    WHERE type = ? AND sender = ? AND EXISTS (SELECT 1 FROM Messages WHERE ${sql})`, [...values, type, id, ...values])
  return changes > 0
}

/** Keeps the user's newer unsent messages below one that has just got its server time. Returns the ids of the moved messages. */
async function moveUnsentBelow({ id, timestamp }: MessageRow, writtenAt: number, chat: ChatKey, tx: Database): Promise<number[]> {
  const { sql, values } = createChatMessagesClause(chat, tx.userId)
  const moved = await tx.all<{ messageId: number }>(
    `UPDATE Messages SET timestamp = ? + id WHERE ${sql} AND timestamp >= ? AND timestamp <= ? + id AND id > ?
      AND loading = 1 AND CASE type WHEN 'group' THEN extra ELSE sender END = ? RETURNING messageId`,
    [timestamp - id, ...values, writtenAt, timestamp - id, id, tx.userId],
  )
  return moved.map(({ messageId }) => messageId)
}

/**
 * Gives a sent message the server's id and time, and reactivates its chat. Returns the ids of other messages whose
 * position has changed.
 */
export async function updateMessageId(messageId: Id, id: number, timestamp: number, loading = 0, fail = 0, db = database()): Promise<number[]> {
  let written: MessageRow | undefined
  const moved = await db.transaction(async (tx) => {
    // A copy may have arrived as a packet first. Delete that one, because the chat shows this row.
    await remove(MessageTable, { messageId, id: { not: id } }, tx)
    written = await selectFirst(MessageTable, { id }, tx) as MessageRow | undefined
    if (!written)
      return []
    await update(MessageTable, { id }, { messageId, loading, fail, timestamp, createtime: timestamp }, tx)
    const chat = chatOf(written, tx.userId)
    const moved = await moveUnsentBelow({ ...written, timestamp }, written.timestamp, chat, tx)
    await updateLatestMessage(chat, tx)
    await tx.run('UPDATE Replys SET remove = 0 WHERE type = ? AND sender = ? AND remove = 1 AND timestamp < ?', [chat.type, chat.id, timestamp])
    return moved
  })
  // Others may have replied before the message had its id.
  if (written)
    await addMissingQuotes([{ ...written, messageId: Number(messageId) }], db).catch(error => console.error('quotes', error))
  return moved
}

export async function updateMessageState(id: number, loading = 0, fail = 0, db = database()): Promise<void> {
  await update(MessageTable, { id }, { loading, fail }, db)
}

export async function editMessage(id: number, changed: UpdateValues<typeof MessageTable>, db = database()): Promise<void> {
  await update(MessageTable, { id }, changed, db)
}

/** Sets the user's remark on all messages of an author, or only on those in a group. */
export async function setMessageAlias(userId: Id, alias: string, groupId?: Id, db = database()): Promise<void> {
  await update(MessageTable, groupId ? { sender: groupId, extra: userId, type: 'group' } : { sender: userId, type: 'chat' }, { alias }, db)
}

export async function deleteMessageId(id: number, db = database()): Promise<void> {
  await remove(MessageTable, { id }, db)
}

/** Chats in `Replys` whose latest message has been deleted */
const LATEST_IS_DELETED = 'NOT EXISTS (SELECT 1 FROM Messages WHERE messageId = Replys.messageId)'

/** Updates the latest message and badge of chats after messages were deleted. */
async function updateChatsAfterDeleting(chats: ChatKey[], tx: Database): Promise<void> {
  await tx.batch(chats.map((chat) => {
    const { sql, values } = createChatMessagesClause(chat, tx.userId)
    return {
      sql: `UPDATE Replys SET messageId = coalesce((SELECT messageId FROM Messages WHERE ${sql} ORDER BY timestamp DESC, id DESC LIMIT 1), -1)
        WHERE type = ? AND sender = ? AND ${LATEST_IS_DELETED}`,
      values: [...values, chat.type, chat.id],
    }
  }))
  await updateBadges(chats, tx)
}

/** Deletes single messages of a chat. */
export async function deleteMessages(ids: number[], chat: ChatKey, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MessageTable, { id: { in: ids } }, tx)
    await updateChatsAfterDeleting([chat], tx)
  })
}

/** Deletes all messages of a chat and resets its badge. */
export async function deleteMessage(peer: Id, action: Id, db = database()): Promise<void> {
  const chat = createChatKey(peer, action)
  const { sql, values } = createChatMessagesClause(chat, db.userId)
  await db.transaction(async (tx) => {
    await tx.run(`DELETE FROM Messages WHERE ${sql}`, values)
    await tx.run(`UPDATE Replys SET symbols = '' WHERE type = ? AND sender = ?`, [chat.type, chat.id])
    await updateBadges([chat], tx)
  })
}

async function deleteOldGroupMessages(days: number, where: Where<typeof MessageTable>, db: Database): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MessageTable, { ...where, type: 'group', timestamp: { below: serverNow() - days * DAY_MS } }, tx)
    const chats = await tx.all<ChatKey>(`SELECT type, sender AS id FROM Replys WHERE type = 'group' AND (badge > 0 OR ${LATEST_IS_DELETED})`)
    await updateChatsAfterDeleting(chats, tx)
  })
}

export const clearMessages = (db = database()): Promise<void> => deleteOldGroupMessages(GROUP_MESSAGES_DAYS, {}, db)

/** Deletes old notices about members who joined or left. */
export const clearaction = (db = database()): Promise<void> =>
  deleteOldGroupMessages(GROUP_NOTICES_DAYS, { action: { in: [ACTION.memberLeft, ACTION.membersJoined, ACTION.membersRemoved] } }, db)

export const RECALLED_TEXT = '撤回了一条消息'

/**
 * Replaces a message and its quotes in replies by a notice that it was recalled; the author can still edit it. With
 * `sender`, only a message of that sender is changed. Returns the ids of all changed messages.
 */
export async function updateRecall(messageId: Id, action: Action<'recalled' | 'groupRecalled'>, sender?: Id, db = database()): Promise<number[]> {
  return db.transaction(async (tx) => {
    // After recalling, the robot's id would be taken for a user's.
    const [recalled] = await tx.all<MessageRow>(`UPDATE Messages
      SET extra = CASE action WHEN '${ACTION.robotMessage}' THEN -1 ELSE extra END, action = ?, backMsg = content, backFormat = format, format = 0, content = '${RECALLED_TEXT}'
      WHERE messageId = ? AND type = ? AND sender = coalesce(?, sender) AND action <> ? RETURNING *`, [action, Number(messageId), createChatKey(0, action).type, sender === undefined ? null : Number(sender), action])
    if (!recalled)
      return []
    const { sql, values } = createChatMessagesClause(chatOf(recalled, tx.userId), tx.userId)
    const replies = await tx.all<{ messageId: number }>(`UPDATE Messages
      SET quote = json_set(quote, '$.action', ?, '$.extra', ?, '$.format', 0, '$.content', '${RECALLED_TEXT}')
      WHERE ${sql} AND timestamp >= ? AND CASE quote WHEN '' THEN 0 ELSE quote ->> 'messageId' = ? END RETURNING messageId`, [action, recalled.extra, ...values, recalled.timestamp, recalled.messageId])
    return [recalled, ...replies].map(row => row.messageId)
  })
}
