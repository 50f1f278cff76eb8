import type { Id } from '@/common/ids'
import type { MessageRow } from '@/data/types'
import type { Database } from '@/db/database'
import type { ApiEnvelope } from '@/wire/envelope'
import type { SocketPacket } from '@/wire/packet'
import { getGroupMessage, getp2pMessage } from '@/api/message'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { chatOf } from '@/data/chats/chatKind'
import { findUnconfirmedMessages, getMsgs } from '@/data/messages/history'
import { updateMessageId } from '@/data/messages/messages'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { retryEarlyReceipts } from '@/messaging/handling/unhandled'
import { isBeingSent } from './sendingMessages'

/** A message's id and time on the server */
export interface DeliveredMessage {
  messageId: number
  timestamp: number
}

type SentRow = Pick<MessageRow, 'uuid' | 'type' | 'sender' | 'receiver' | 'content' | 'format' | 'timestamp'>

type Page = Promise<ApiEnvelope<SocketPacket[]>>

/** Returns a function that loads pages of a chat's history, each only once: several messages may be searched in the same chat. */
function createHistoryLoader(): (row: SentRow, fromId?: Id) => Page {
  const pages = new Map<string, Page>()
  return ({ type, sender, receiver }, fromId) => {
    const [fetchPage, peer] = type === 'group' ? [getGroupMessage, sender] as const : [getp2pMessage, receiver] as const
    const key = `${type} ${peer} ${fromId}`
    const page = pages.get(key) ?? fetchPage(peer, fromId, true)
    pages.set(key, page)
    return page
  }
}

/** Longer histories aren't searched; the message is sent again instead. */
const MAX_PAGES = 50
/** How far the phone's clock may differ from the server's */
const MAX_CLOCK_DIFFERENCE_MS = 60_000
const MAX_AGE_MS = 24 * 3600_000

/**
 * Searches the server's history for a message whose response got lost. Not every server stores the message's `uuid`:
 * then a message counts that has the same content, isn't older, and isn't stored here yet. With `surely`, only the
 * `uuid` counts.
 */
export async function findDeliveredMessage(row: SentRow, db: Database, surely = false, pageOf = createHistoryLoader()): Promise<DeliveredMessage | undefined> {
  const { uuid, type, content, format, timestamp } = row
  // The message was dated by a clock that was ahead, so its real time is unknown.
  const since = timestamp > serverNow() + MAX_CLOCK_DIFFERENCE_MS ? serverNow() - MAX_AGE_MS : timestamp - MAX_CLOCK_DIFFERENCE_MS
  let last: SocketPacket | undefined
  for (let count = 0; count < MAX_PAGES && (!last || Number(last.timestamp) > since); count++) {
    const { data } = await pageOf(row, last?.id ?? undefined)
    const alike = data.filter(one => sameId(type === 'group' ? one.extra : one.sender, db.userId)
      && (one.uuid ? one.uuid === uuid : !surely && one.content === content && sameId(one.format, format)))
    const known = new Set((await getMsgs({ messageId: { in: alike.map(({ id }) => id!) } }, db)).map(({ messageId }) => messageId))
    const found = alike.find(({ id }) => !known.has(Number(id)))
    if (found)
      return { messageId: Number(found.id), timestamp: Number(found.timestamp) }
    last = data.at(-1)
    if (!last)
      return
  }
}

/** A slow server may still be saving a message for this long. */
const MAX_SERVER_DELAY_MS = 60_000
const RETRY_DELAY_MS = 15_000

/**
 * Marks messages as delivered that the server has, although its response never arrived because the app or the
 * connection ended.
 */
export async function markDeliveredMessages(): Promise<void> {
  const db = database()
  const rows = (await findUnconfirmedMessages(MAX_AGE_MS, db)).filter(row => !isBeingSent(row))
  const pageOf = createHistoryLoader()
  for (const row of rows) {
    const delivered = await findDeliveredMessage(row, db, true, pageOf)
    // The user may be sending it again.
    if (!delivered || isBeingSent(row))
      continue
    const moved = await updateMessageId(delivered.messageId, row.id, delivered.timestamp, 0, 0, db)
    retryEarlyReceipts()
    emitAppEvent('updateMessageList', { ...chatOf(row, db.userId), changed: [delivered.messageId, ...moved] })
  }
  if (rows.some(({ messageId }) => Math.abs(Date.now() - messageId) < MAX_SERVER_DELAY_MS))
    setTimeout(() => !db.closed && markDeliveredMessages().catch(error => console.debug('messages', error)), RETRY_DELAY_MS)
}
