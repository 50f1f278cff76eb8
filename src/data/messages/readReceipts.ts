import type { ChatReference, MessageRow, ReadCountRow } from '../types'
import type { Id } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { MessageTable, readCountTable } from '@/db/messageTables'
import { insert, select } from '@/db/queries'
import { createChatReference } from '../chats/chatReference'
import { createUnreadMessagesClause } from '../chats/unread'
import { createBadgeStatement } from '../chats/upsertChatsFromMessages'

const toIdList = (ids: Id[]) => toJsonList(ids.map(Number))

/**
 * Marks a chat's messages from others as read, updates its badge and starts the timer of disappearing messages. Returns
 * the messages for which receipts must be sent.
 */
export async function updateUnReads(peer: Id, action: Id, time = serverNow(), db = database()): Promise<Pick<MessageRow, 'messageId' | 'extra'>[]> {
  const chat = createChatReference(peer, action)
  const { sql, values } = createUnreadMessagesClause(chat, db.userId)
  const rows = await db.all<Pick<MessageRow, 'messageId' | 'extra'>>(`SELECT messageId, extra FROM Messages WHERE ${sql}`, values)
  await db.batch([
    // Marks only the messages found above: later ones stay unread, so that their authors get receipts, too.
    { sql: `UPDATE Messages SET unread = 0, ageBegineTime = ? WHERE messageId ${IN_LIST}`, values: [time, toIdList(rows.map(({ messageId }) => messageId))] },
    createBadgeStatement([chat], db.userId),
  ])
  return rows
}

/** Marks messages as read. With `reader`, marks only those that the signed-in user has sent to this reader. */
export async function updateUnRead(messageIds: Id[], time = serverNow(), reader?: Id, db = database()): Promise<void> {
  const ownOnly = reader === undefined ? '' : ` AND type = 'chat' AND sender = ? AND receiver = ?`
  await db.run(
    `UPDATE Messages SET unread = 0, ageBegineTime = ? WHERE unread = 1 AND messageId ${IN_LIST}${ownOnly}`,
    [time, toIdList(messageIds), ...reader === undefined ? [] : [db.userId, Number(reader)]],
  )
}

/** Counts a group member as a reader of the signed-in user's messages, at most once per message. */
export function setReadCount(messageIds: Id[], reader: Id, groupId: Id, time = serverNow(), db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    const ownMessages: MessageRow[] = await select(MessageTable, { messageId: { in: messageIds }, type: 'group', sender: groupId, extra: tx.userId }, tx)
    const counted = await select(readCountTable, { uid: reader, messageId: { in: ownMessages.map(({ id }) => id) } }, tx)
    const countedIds = new Set(counted.map(({ messageId }) => messageId))
    const ids = ownMessages.map(({ id }) => id).filter(id => !countedIds.has(id))
    await insert(readCountTable, ids.map(id => ({ uid: reader, chatId: 0, messageId: id })), tx)
    await tx.run(`UPDATE Messages
      SET unread = 0, ageBegineTime = iif(readCount = 0, ?, ageBegineTime), readCount = readCount + 1
      WHERE id ${IN_LIST}`, [time, toJsonList(ids)])
  })
}

/** The number of running tasks that send messages and store them only after the response */
let runningSends = 0

/** Runs a task that stores messages only after sending them. Receipts that arrive earlier fail and are retried. */
export async function failEarlyReceiptsDuring<T>(work: () => Promise<T>): Promise<T> {
  runningSends++
  try {
    return await work()
  }
  finally {
    runningSends--
  }
}

/** Applies a read receipt. Throws afterwards if a message may not have its id yet, so that the receipt is retried. */
export async function applyPossiblyEarlyReceipt(messageIds: Id[], { type, id }: ChatReference, apply: () => Promise<void>, db = database()): Promise<void> {
  const ownCondition = type === 'group' ? 'sender = ? AND extra = ?' : 'receiver = ? AND sender = ?'
  // Looks for messages without a server id before applying the receipt. Afterwards, a message that the receipt has
  // missed may have got its id, and the receipt wouldn't be retried.
  const [{ early }] = await db.all<{ early: number }>(
    `SELECT (SELECT count(*) FROM Messages WHERE messageId ${IN_LIST}) < ?
      AND (? OR EXISTS (SELECT 1 FROM Messages WHERE unread = 1 AND type = ? AND ${ownCondition} AND (loading = 1 OR fail = 1))) AS early`,
    [toIdList(messageIds), messageIds.length, runningSends, type, id, db.userId],
  )
  await apply()
  if (early)
    throw new Error('The receipt came before the message had its number')
}

export function findReadListByMsgId(id: number, db = database()): Promise<ReadCountRow[]> {
  return select(readCountTable, { messageId: id }, db)
}
