import type { ChatKey, MessageRow, ReadCountRow } from '../types'
import type { Id } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { IN_LIST, list } from '@/db/conditions'
import { MessageTable, readCountTable } from '@/db/messageTables'
import { insert, select } from '@/db/records'
import { database } from '@/db/session'
import { chatKey } from '../chats/chatKind'
import { countingBadges } from '../chats/touchChats'
import { unreadInChat } from '../chats/unread'

const numbers = (ids: Id[]) => list(ids.map(Number))

/**
 * Marks as read what others wrote in a chat, from now on counting the life of messages that vanish.
 * Answers the rows, for the receipts that their authors get.
 */
export async function updateUnReads(peer: Id, action: Id, time = serverNow(), db = database()): Promise<Pick<MessageRow, 'messageId' | 'extra'>[]> {
  const chat = chatKey(peer, action)
  const { sql, values } = unreadInChat(chat, db.userId)
  const rows = await db.all<Pick<MessageRow, 'messageId' | 'extra'>>(`SELECT messageId, extra FROM Messages WHERE ${sql}`, values)
  await db.batch([
    // What has come since then waits: its author gets a receipt too.
    { sql: `UPDATE Messages SET unread = 0, ageBegineTime = ? WHERE messageId ${IN_LIST}`, values: [time, numbers(rows.map(({ messageId }) => messageId))] },
    countingBadges([chat], db.userId),
  ])
  return rows
}

/** Marks single messages as read. With a reader these are messages that the user wrote to them. */
export async function updateUnRead(messageIds: Id[], time = serverNow(), reader?: Id, db = database()): Promise<void> {
  const written = reader === undefined ? '' : ` AND type = 'chat' AND sender = ? AND receiver = ?`
  await db.run(
    `UPDATE Messages SET unread = 0, ageBegineTime = ? WHERE unread = 1 AND messageId ${IN_LIST}${written}`,
    [time, numbers(messageIds), ...reader === undefined ? [] : [db.userId, Number(reader)]],
  )
}

/** A member has read messages that the user wrote in a group; each member counts once. */
export function setReadCount(messageIds: Id[], reader: Id, groupId: Id, time = serverNow(), db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    const written: MessageRow[] = await select(MessageTable, { messageId: { in: messageIds }, type: 'group', sender: groupId, extra: tx.userId }, tx)
    const counted = await select(readCountTable, { uid: reader, messageId: { in: written.map(({ id }) => id) } }, tx)
    const known = new Set(counted.map(({ messageId }) => messageId))
    const ids = written.map(({ id }) => id).filter(id => !known.has(id))
    await insert(readCountTable, ids.map(id => ({ uid: reader, chatId: 0, messageId: id })), tx)
    await tx.run(`UPDATE Messages
      SET unread = 0, ageBegineTime = iif(readCount = 0, ?, ageBegineTime), readCount = readCount + 1
      WHERE id ${IN_LIST}`, [time, list(ids)])
  })
}

/** Requests whose messages are stored when the server has agreed */
let expecting = 0

/** Receipts that come before the work has stored its messages are worth another try. */
export async function expectReceipts<T>(work: () => Promise<T>): Promise<T> {
  expecting++
  try {
    return await work()
  }
  finally {
    expecting--
  }
}

/**
 * Counts a receipt. Rejects when it speaks of a message that isn't known while one of the user's own in that chat has no
 * answer yet: the friend was quicker than the server, and the receipt is worth another try.
 */
export async function countReceipt(messageIds: Id[], { type, id }: ChatKey, count: () => Promise<void>, db = database()): Promise<void> {
  const own = type === 'group' ? 'sender = ? AND extra = ?' : 'receiver = ? AND sender = ?'
  // Asked first: a message that gets its number meanwhile is counted.
  const [{ early }] = await db.all<{ early: number }>(
    `SELECT (SELECT count(*) FROM Messages WHERE messageId ${IN_LIST}) < ?
      AND (? OR EXISTS (SELECT 1 FROM Messages WHERE unread = 1 AND type = ? AND ${own} AND (loading = 1 OR fail = 1))) AS early`,
    [numbers(messageIds), messageIds.length, expecting, type, id, db.userId],
  )
  await count()
  if (early)
    throw new Error('The receipt came before the message had its number')
}

export function findReadListByMsgId(id: number, db = database()): Promise<ReadCountRow[]> {
  return select(readCountTable, { messageId: id }, db)
}
