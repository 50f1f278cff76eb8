import type { ChatappendixRow, ChatKey, MessageRow, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { Database } from '@/db/engine'
import type { Changed } from '@/db/records'
import type { Action } from '@/wire/packets'
import { serverNow } from '@/common/time/serverTime'
import { DAY_MS } from '@/common/time/time'
import { ChatappendixTable, MessageTable } from '@/db/messageTables'
import { insert, insertNew, remove, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'
import { ACTION } from '@/wire/packets'
import { inChat } from '../chats/chatFilter'
import { chatKey, chatOf } from '../chats/chatKind'
import { countBadges } from '../chats/touchChats'
import { completeAnswers } from './earlyAnswers'

const GROUP_MESSAGES_DAYS = 60
const GROUP_NOTICES_DAYS = 10

/** Stores one message and answers its local id; one that is stored already stays as it is. */
export async function insertMessage(message: NewMessage, db = database()): Promise<number> {
  return await insertNew(MessageTable, [message], db)
    ?? (await selectFirst(MessageTable, { messageId: message.messageId }, db) as MessageRow).id
}

/** Keeps the local file of a message; its id becomes the message's `appendixId`. */
export async function insertFile(file: Omit<ChatappendixRow, 'id'>, db = database()): Promise<number> {
  return (await insert(ChatappendixTable, [file], db))!
}

/** Lets the list show the latest message of a chat. Answers whether there is such a chat. */
export async function showLatest({ type, id }: ChatKey, db = database()): Promise<boolean> {
  const { sql, values } = inChat({ type, id }, db.userId)
  const { changes } = await db.run(`UPDATE Replys SET (messageId, updatetime) = (SELECT messageId, timestamp FROM Messages WHERE ${sql} ORDER BY timestamp DESC, id DESC LIMIT 1)
    WHERE type = ? AND sender = ? AND EXISTS (SELECT 1 FROM Messages WHERE ${sql})`, [...values, type, id, ...values])
  return changes > 0
}

/** What was written later and is still on its way stays below a message that has got its time. Answers what was moved. */
async function keepBelow({ id, timestamp }: MessageRow, writtenAt: number, chat: ChatKey, tx: Database): Promise<number[]> {
  const { sql, values } = inChat(chat, tx.userId)
  const moved = await tx.all<{ messageId: number }>(
    `UPDATE Messages SET timestamp = ? + id WHERE ${sql} AND timestamp >= ? AND timestamp <= ? + id AND id > ?
      AND loading = 1 AND CASE type WHEN 'group' THEN extra ELSE sender END = ? RETURNING messageId`,
    [timestamp - id, ...values, writtenAt, timestamp - id, id, tx.userId],
  )
  return moved.map(({ messageId }) => messageId)
}

/**
 * The server has taken a message: from now on it goes by the server's id and time, and its chat is alive.
 * Answers which other messages have changed their places with it.
 */
export async function updateMessageId(messageId: Id, id: number, timestamp: number, loading = 0, fail = 0, db = database()): Promise<number[]> {
  let written: MessageRow | undefined
  const moved = await db.transaction(async (tx) => {
    // The same message may have come back over the channel first; the row that the chat shows stays.
    await remove(MessageTable, { messageId, id: { not: id } }, tx)
    written = await selectFirst(MessageTable, { id }, tx) as MessageRow | undefined
    if (!written)
      return []
    await update(MessageTable, { id }, { messageId, loading, fail, timestamp, createtime: timestamp }, tx)
    const chat = chatOf(written, tx.userId)
    const moved = await keepBelow({ ...written, timestamp }, written.timestamp, chat, tx)
    await showLatest(chat, tx)
    await tx.run('UPDATE Replys SET remove = 0 WHERE type = ? AND sender = ? AND remove = 1 AND timestamp < ?', [chat.type, chat.id, timestamp])
    return moved
  })
  // Somebody may have answered before the message had its id.
  if (written)
    await completeAnswers([{ ...written, messageId: Number(messageId) }], db).catch(error => console.error('quotes', error))
  return moved
}

export async function updateMessageState(id: number, loading = 0, fail = 0, db = database()): Promise<void> {
  await update(MessageTable, { id }, { loading, fail }, db)
}

export async function editMessage(id: number, changed: Changed<typeof MessageTable>, db = database()): Promise<void> {
  await update(MessageTable, { id }, changed, db)
}

/** The user's remark for somebody, on all that they wrote; in a group only on what they wrote there. */
export async function setMessageAlias(userId: Id, alias: string, groupId?: Id, db = database()): Promise<void> {
  await update(MessageTable, groupId ? { sender: groupId, extra: userId, type: 'group' } : { sender: userId, type: 'chat' }, { alias }, db)
}

export async function deleteMessageId(id: number, db = database()): Promise<void> {
  await remove(MessageTable, { id }, db)
}

/** Of rows of `Replys`: the latest message has been deleted. */
const LOST_LATEST = 'NOT EXISTS (SELECT 1 FROM Messages WHERE messageId = Replys.messageId)'

/** After messages were deleted: the chats show the latest of those that are left, and count what is unread. */
async function refreshChats(chats: ChatKey[], tx: Database): Promise<void> {
  await tx.batch(chats.map((chat) => {
    const { sql, values } = inChat(chat, tx.userId)
    return {
      sql: `UPDATE Replys SET messageId = coalesce((SELECT messageId FROM Messages WHERE ${sql} ORDER BY timestamp DESC, id DESC LIMIT 1), -1)
        WHERE type = ? AND sender = ? AND ${LOST_LATEST}`,
      values: [...values, chat.type, chat.id],
    }
  }))
  await countBadges(chats, tx)
}

/** Deletes messages of one chat. */
export async function deleteMessages(ids: number[], chat: ChatKey, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MessageTable, { id: { in: ids } }, tx)
    await refreshChats([chat], tx)
  })
}

/** Deletes all messages of a chat, and with them what was unread. */
export async function deleteMessage(peer: Id, action: Id, db = database()): Promise<void> {
  const chat = chatKey(peer, action)
  const { sql, values } = inChat(chat, db.userId)
  await db.transaction(async (tx) => {
    await tx.run(`DELETE FROM Messages WHERE ${sql}`, values)
    await tx.run(`UPDATE Replys SET symbols = '' WHERE type = ? AND sender = ?`, [chat.type, chat.id])
    await countBadges([chat], tx)
  })
}

async function deleteOfGroups(days: number, where: Where<typeof MessageTable>, db: Database): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MessageTable, { ...where, type: 'group', timestamp: { below: serverNow() - days * DAY_MS } }, tx)
    const chats = await tx.all<ChatKey>(`SELECT type, sender AS id FROM Replys WHERE type = 'group' AND (badge > 0 OR ${LOST_LATEST})`)
    await refreshChats(chats, tx)
  })
}

export const clearMessages = (db = database()): Promise<void> => deleteOfGroups(GROUP_MESSAGES_DAYS, {}, db)

/** Who joined and left a group is of interest for some days. */
export const clearaction = (db = database()): Promise<void> =>
  deleteOfGroups(GROUP_NOTICES_DAYS, { action: { in: [ACTION.memberLeft, ACTION.membersJoined, ACTION.membersRemoved] } }, db)

export const TAKEN_BACK = '撤回了一条消息'

/**
 * Turns a message into a recalled one that remembers what it said; answers to it stop telling that. With a sender it
 * must be theirs: the author's, or in a group the group's. Answers the server's ids of all that changed.
 */
export async function updateRecall(messageId: Id, action: Action<'recalled' | 'groupRecalled'>, sender?: Id, db = database()): Promise<number[]> {
  return db.transaction(async (tx) => {
    // Only beside its own action a robot's number means a robot: without it, some user's.
    const [recalled] = await tx.all<MessageRow>(`UPDATE Messages
      SET extra = CASE action WHEN '${ACTION.robotMessage}' THEN -1 ELSE extra END, action = ?, backMsg = content, backFormat = format, format = 0, content = '${TAKEN_BACK}'
      WHERE messageId = ? AND type = ? AND sender = coalesce(?, sender) AND action <> ? RETURNING *`, [action, Number(messageId), chatKey(0, action).type, sender === undefined ? null : Number(sender), action])
    if (!recalled)
      return []
    const { sql, values } = inChat(chatOf(recalled, tx.userId), tx.userId)
    const answers = await tx.all<{ messageId: number }>(`UPDATE Messages
      SET quote = json_set(quote, '$.action', ?, '$.extra', ?, '$.format', 0, '$.content', '${TAKEN_BACK}')
      WHERE ${sql} AND timestamp >= ? AND CASE quote WHEN '' THEN 0 ELSE quote ->> 'messageId' = ? END RETURNING messageId`, [action, recalled.extra, ...values, recalled.timestamp, recalled.messageId])
    return [recalled, ...answers].map(row => row.messageId)
  })
}
