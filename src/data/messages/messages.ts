import type { ChatappendixRow, ChatReference, MessageRow, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { Database } from '@/db/database'
import type { UpdateValues } from '@/db/queries'
import type { Action } from '@/wire/packets'
import { serverNow } from '@/common/time/serverTime'
import { DAY_MS } from '@/common/time/time'
import { database } from '@/db/currentDatabase'
import { ChatappendixTable, MessageTable } from '@/db/messageTables'
import { insert, insertMissingRows, remove, selectFirst, update } from '@/db/queries'
import { ACTION } from '@/wire/packets'
import { createChatMessagesClause } from '../chats/chatFilter'
import { chatReferenceOfMessage, createChatReference } from '../chats/chatReference'
import { recountUnreadMessages } from '../chats/upsertChatsFromMessages'
import { addQuotesToEarlyReplies } from './earlyReplies'

const GROUP_MESSAGES_DAYS = 60
const GROUP_NOTICES_DAYS = 10

/** Saves a message unless it is stored already, and returns its local id. */
export async function insertMessage(message: NewMessage, db = database()): Promise<number> {
  return await insertMissingRows(MessageTable, [message], db)
    ?? (await selectFirst(MessageTable, { messageId: message.messageId }, db) as MessageRow).id
}

/** Saves the path of a message's local file and returns the id for the message's `appendixId`. */
export async function insertFile(file: Omit<ChatappendixRow, 'id'>, db = database()): Promise<number> {
  return (await insert(ChatappendixTable, [file], db))!
}

/** Updates a chat's latest message in the chat list. Returns false if there is no such chat or message. */
export async function updateChatLatestMessage({ type, id }: ChatReference, db = database()): Promise<boolean> {
  const { sql, values } = createChatMessagesClause({ type, id }, db.userId)
  const { changes } = await db.run(`UPDATE Replys SET (messageId, updatetime) = (SELECT messageId, timestamp FROM Messages WHERE ${sql} ORDER BY timestamp DESC, id DESC LIMIT 1)
    WHERE type = ? AND sender = ? AND EXISTS (SELECT 1 FROM Messages WHERE ${sql})`, [...values, type, id, ...values])
  return changes > 0
}

/**
 * Moves the user's unsent messages after an earlier one that has just got a later time from the server. Returns the ids
 * of the moved messages.
 */
async function moveUnsentAfter({ id, timestamp }: MessageRow, writtenAt: number, chat: ChatReference, tx: Database): Promise<number[]> {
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
  let sentMessage: MessageRow | undefined
  const moved = await db.transaction(async (tx) => {
    // The sent message may have arrived as a packet before the response, and so be stored twice. Deletes that copy and
    // keeps the row with the local `id`, because the chat shows it.
    await remove(MessageTable, { messageId, id: { not: id } }, tx)
    sentMessage = await selectFirst(MessageTable, { id }, tx) as MessageRow | undefined
    if (!sentMessage)
      return []
    await update(MessageTable, { id }, { messageId, loading, fail, timestamp, createtime: timestamp }, tx)
    const chat = chatReferenceOfMessage(sentMessage, tx.userId)
    const moved = await moveUnsentAfter({ ...sentMessage, timestamp }, sentMessage.timestamp, chat, tx)
    await updateChatLatestMessage(chat, tx)
    await tx.run('UPDATE Replys SET remove = 0 WHERE type = ? AND sender = ? AND remove = 1 AND timestamp < ?', [chat.type, chat.id, timestamp])
    return moved
  })
  // Others may have replied before this phone knew the message's id, so their replies still lack the quote.
  if (sentMessage)
    await addQuotesToEarlyReplies([{ ...sentMessage, messageId: Number(messageId) }], db).catch(error => console.error('quotes', error))
  return moved
}

export async function updateMessageState(id: number, loading = 0, fail = 0, db = database()): Promise<void> {
  await update(MessageTable, { id }, { loading, fail }, db)
}

export async function updateMessageRow(id: number, changed: UpdateValues<typeof MessageTable>, db = database()): Promise<void> {
  await update(MessageTable, { id }, changed, db)
}

/** Sets an author's remark or nickname on stored messages: in the given group, or else in the private chat. */
export async function setMessageAlias(userId: Id, alias: string, groupId?: Id, db = database()): Promise<void> {
  await update(MessageTable, groupId ? { sender: groupId, extra: userId, type: 'group' } : { sender: userId, type: 'chat' }, { alias }, db)
}

export async function deleteMessageId(id: number, db = database()): Promise<void> {
  await remove(MessageTable, { id }, db)
}

/** SQL condition for chats in `Replys` whose latest message has been deleted */
const LATEST_IS_DELETED = 'NOT EXISTS (SELECT 1 FROM Messages WHERE messageId = Replys.messageId)'

/** Updates the latest message and badge of chats after messages were deleted. */
async function updateChatsAfterDeleting(chats: ChatReference[], tx: Database): Promise<void> {
  await tx.batch(chats.map((chat) => {
    const { sql, values } = createChatMessagesClause(chat, tx.userId)
    return {
      sql: `UPDATE Replys SET messageId = coalesce((SELECT messageId FROM Messages WHERE ${sql} ORDER BY timestamp DESC, id DESC LIMIT 1), -1)
        WHERE type = ? AND sender = ? AND ${LATEST_IS_DELETED}`,
      values: [...values, chat.type, chat.id],
    }
  }))
  await recountUnreadMessages(chats, tx)
}

/** Deletes messages of a chat by their local ids, and updates the chat's latest message and badge. */
export async function deleteMessagesById(ids: number[], chat: ChatReference, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MessageTable, { id: { in: ids } }, tx)
    await updateChatsAfterDeleting([chat], tx)
  })
}

/** Deletes all messages of a chat and clears its badge and mentions. */
export async function deleteMessage(peer: Id, action: Id, db = database()): Promise<void> {
  const chat = createChatReference(peer, action)
  const { sql, values } = createChatMessagesClause(chat, db.userId)
  await db.transaction(async (tx) => {
    await tx.run(`DELETE FROM Messages WHERE ${sql}`, values)
    await tx.run(`UPDATE Replys SET symbols = '' WHERE type = ? AND sender = ?`, [chat.type, chat.id])
    await recountUnreadMessages([chat], tx)
  })
}

async function deleteOldGroupMessages(days: number, where: Where<typeof MessageTable>, db: Database): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MessageTable, { ...where, type: 'group', timestamp: { below: serverNow() - days * DAY_MS } }, tx)
    const chats = await tx.all<ChatReference>(`SELECT type, sender AS id FROM Replys WHERE type = 'group' AND (badge > 0 OR ${LATEST_IS_DELETED})`)
    await updateChatsAfterDeleting(chats, tx)
  })
}

export const clearMessages = (db = database()): Promise<void> => deleteOldGroupMessages(GROUP_MESSAGES_DAYS, {}, db)

/** Deletes notices about members who have joined or left a group, once the notices are ten days old. */
export const clearaction = (db = database()): Promise<void> =>
  deleteOldGroupMessages(GROUP_NOTICES_DAYS, { action: { in: [ACTION.memberLeft, ACTION.membersJoined, ACTION.membersRemoved] } }, db)

export const RECALLED_TEXT = '撤回了一条消息'

/**
 * Replaces a message, also in quotes, by a notice that it was recalled; the author can still edit the text. With
 * `sender`, only a message from this user or group is changed. Returns the ids of all changed messages.
 */
export async function updateRecall(messageId: Id, action: Action<'recalled' | 'groupRecalled'>, sender?: Id, db = database()): Promise<number[]> {
  return db.transaction(async (tx) => {
    // A recalled message no longer shows that a robot wrote it, so the robot's id would be taken for a user's.
    const [recalled] = await tx.all<MessageRow>(`UPDATE Messages
      SET extra = CASE action WHEN '${ACTION.robotMessage}' THEN -1 ELSE extra END, action = ?, backMsg = content, backFormat = format, format = 0, content = '${RECALLED_TEXT}'
      WHERE messageId = ? AND type = ? AND sender = coalesce(?, sender) AND action <> ? RETURNING *`, [action, Number(messageId), createChatReference(0, action).type, sender === undefined ? null : Number(sender), action])
    if (!recalled)
      return []
    const { sql, values } = createChatMessagesClause(chatReferenceOfMessage(recalled, tx.userId), tx.userId)
    const replies = await tx.all<{ messageId: number }>(`UPDATE Messages
      SET quote = json_set(quote, '$.action', ?, '$.extra', ?, '$.format', 0, '$.content', '${RECALLED_TEXT}')
      WHERE ${sql} AND timestamp >= ? AND CASE quote WHEN '' THEN 0 ELSE quote ->> 'messageId' = ? END RETURNING messageId`, [action, recalled.extra, ...values, recalled.timestamp, recalled.messageId])
    return [recalled, ...replies].map(row => row.messageId)
  })
}
