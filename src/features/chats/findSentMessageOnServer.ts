import type { Id } from '@/common/ids'
import type { MessageRow } from '@/data/types'
import type { Database } from '@/db/database'
import type { ApiEnvelope } from '@/wire/envelope'
import type { SocketPacket } from '@/wire/packet'
import { getGroupMessage, getp2pMessage } from '@/api/message'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { chatReferenceOfMessage } from '@/data/chats/chatReference'
import { findMessagesWhere, findOwnUnconfirmedMessages } from '@/data/messages/history'
import { updateMessageId } from '@/data/messages/messages'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { retryEarlyReceipts } from '@/messaging/handling/unhandled'
import { isBeingSent } from '@/store/sendingMessages'

/** The id and time that the server has given a message */
export interface DeliveredMessage {
  messageId: number
  timestamp: number
}

type SentRow = Pick<MessageRow, 'uuid' | 'type' | 'sender' | 'receiver' | 'content' | 'format' | 'timestamp'>

type HistoryPage = Promise<ApiEnvelope<SocketPacket[]>>

/**
 * Returns a function that loads a page of a chat's history from the server. Each page is requested only once, because
 * several messages may be searched in the same chat.
 */
function createHistoryLoader(): (row: SentRow, fromId?: Id) => HistoryPage {
  const pages = new Map<string, HistoryPage>()
  return ({ type, sender, receiver }, fromId) => {
    const [fetchPage, peer] = type === 'group' ? [getGroupMessage, sender] as const : [getp2pMessage, receiver] as const
    const key = `${type} ${peer} ${fromId}`
    const page = pages.get(key) ?? fetchPage(peer, fromId, true)
    pages.set(key, page)
    return page
  }
}

/** At most this many pages of a chat's history are searched. A message that isn't in them counts as not delivered. */
const MAX_PAGES = 50
/** How far the phone's clock may differ from the server's when a message is searched by its time */
const MAX_CLOCK_DIFFERENCE_MS = 60_000
const MAX_AGE_MS = 24 * 3600_000

/**
 * Searches the server's history for one of the user's messages whose response got lost. Not every server stores a
 * message's `uuid`. Without it, a message matches that has the same content, isn't older, and isn't stored on this
 * device yet. With `requiresUuid`, only the same `uuid` matches.
 */
export async function findSentMessageOnServer(row: SentRow, db: Database, requiresUuid = false, loadHistoryPage = createHistoryLoader()): Promise<DeliveredMessage | undefined> {
  const { uuid, type, content, format, timestamp } = row
  // A time in the future comes from a phone clock that was ahead. The real time is unknown, so a whole day is searched.
  const since = timestamp > serverNow() + MAX_CLOCK_DIFFERENCE_MS ? serverNow() - MAX_AGE_MS : timestamp - MAX_CLOCK_DIFFERENCE_MS
  let oldestPacket: SocketPacket | undefined
  for (let pageCount = 0; pageCount < MAX_PAGES && (!oldestPacket || Number(oldestPacket.timestamp) > since); pageCount++) {
    const { data } = await loadHistoryPage(row, oldestPacket?.id ?? undefined)
    const candidates = data.filter(one => sameId(type === 'group' ? one.extra : one.sender, db.userId)
      && (one.uuid ? one.uuid === uuid : !requiresUuid && Number(one.timestamp) > since && one.content === content && sameId(one.format, format)))
    const storedIds = new Set((await findMessagesWhere({ messageId: { in: candidates.map(({ id }) => id!) } }, db)).map(({ messageId }) => messageId))
    const deliveredPacket = candidates.find(({ id }) => !storedIds.has(Number(id)))
    if (deliveredPacket)
      return { messageId: Number(deliveredPacket.id), timestamp: Number(deliveredPacket.timestamp) }
    oldestPacket = data.at(-1)
    if (!oldestPacket)
      return
  }
}

/** Messages newer than this are searched again later, because a slow server may still be saving them. */
const MAX_SERVER_DELAY_MS = 60_000
const RETRY_DELAY_MS = 15_000

/**
 * Marks the user's unconfirmed messages as delivered if the server has them. Their responses got lost when the app was
 * closed or the connection broke.
 */
export async function checkUnconfirmedMessages(): Promise<void> {
  const db = database()
  const rows = (await findOwnUnconfirmedMessages(MAX_AGE_MS, db)).filter(row => !isBeingSent(row))
  const loadHistoryPage = createHistoryLoader()
  for (const row of rows) {
    const delivered = await findSentMessageOnServer(row, db, true, loadHistoryPage)
    // Skips a message that the user has started to send again during the search.
    if (!delivered || isBeingSent(row))
      continue
    const movedIds = await updateMessageId(delivered.messageId, row.id, delivered.timestamp, 0, 0, db)
    retryEarlyReceipts()
    emitAppEvent('updateMessageList', { ...chatReferenceOfMessage(row, db.userId), changed: [delivered.messageId, ...movedIds] })
  }
  if (rows.some(({ messageId }) => Math.abs(Date.now() - messageId) < MAX_SERVER_DELAY_MS))
    setTimeout(() => !db.closed && checkUnconfirmedMessages().catch(error => console.debug('messages', error)), RETRY_DELAY_MS)
}
