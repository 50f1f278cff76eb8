import type { Id } from '@/common/ids'
import type { MessageRow } from '@/data/types'
import type { Database } from '@/db/engine'
import type { ApiEnvelope } from '@/wire/envelope'
import type { SocketPacket } from '@/wire/packet'
import { getGroupMessage, getp2pMessage } from '@/api/message'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { chatOf } from '@/data/chats/chatKind'
import { findUnanswered, getMsgs } from '@/data/messages/history'
import { updateMessageId } from '@/data/messages/messages'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { takeUpEarly } from '@/messaging/handling/unfinished'
import { isUnderWay } from './underWay'

/** How the server knows a message */
export interface Taken {
  messageId: number
  timestamp: number
}

type Written = Pick<MessageRow, 'uuid' | 'type' | 'sender' | 'receiver' | 'content' | 'format' | 'timestamp'>

type Page = Promise<ApiEnvelope<SocketPacket[]>>

/** Asks for each page once: several messages may be looked for in one chat. */
function historyPages(): (row: Written, fromId?: Id) => Page {
  const pages = new Map<string, Page>()
  return ({ type, sender, receiver }, fromId) => {
    const [ask, peer] = type === 'group' ? [getGroupMessage, sender] as const : [getp2pMessage, receiver] as const
    const key = `${type} ${peer} ${fromId}`
    const page = pages.get(key) ?? ask(peer, fromId, true)
    pages.set(key, page)
    return page
  }
}

/** Whoever has missed more than so many pages finds the message by sending it again. */
const MOST_PAGES = 50
/** Clocks differ. */
const EARLIER_MS = 60_000
const LATELY_MS = 24 * 3600_000

/**
 * What got no answer may have arrived all the same, and not every server knows a message by its name. Answers the one
 * that says the same, was said since, and isn't known here; when `surely`, only one with that name.
 */
export async function findArrived(row: Written, db: Database, surely = false, pageOf = historyPages()): Promise<Taken | undefined> {
  const { uuid, type, content, format, timestamp } = row
  // Dated by a clock that was ahead, it was written at an unknown time.
  const since = timestamp > serverNow() + EARLIER_MS ? serverNow() - LATELY_MS : timestamp - EARLIER_MS
  let last: SocketPacket | undefined
  for (let count = 0; count < MOST_PAGES && (!last || Number(last.timestamp) > since); count++) {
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

/** So long a slow server may take over what it was sent. */
const STILL_COMING_MS = 60_000
const LOOK_AGAIN_MS = 15_000

/** The app ended, or the line dropped, before the server's answer came: what has arrived needn't be sent again. */
export async function recogniseArrived(): Promise<void> {
  const db = database()
  const rows = (await findUnanswered(LATELY_MS, db)).filter(row => !isUnderWay(row))
  const pageOf = historyPages()
  for (const row of rows) {
    const taken = await findArrived(row, db, true, pageOf)
    // The user may have sent it again meanwhile.
    if (!taken || isUnderWay(row))
      continue
    const moved = await updateMessageId(taken.messageId, row.id, taken.timestamp, 0, 0, db)
    takeUpEarly()
    raise('updateMessageList', { ...chatOf(row, db.userId), changed: [taken.messageId, ...moved] })
  }
  if (rows.some(({ messageId }) => Math.abs(Date.now() - messageId) < STILL_COMING_MS))
    setTimeout(() => !db.closed && recogniseArrived().catch(error => console.debug('messages', error)), LOOK_AGAIN_MS)
}
