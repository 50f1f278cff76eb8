import type { LatestMessage } from '@/data/chats/createChatRows'
import type { ChatReference } from '@/data/types'
import type { Database } from '@/db/database'
import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { getGroupMessage, getp2pMessage } from '@/api/message'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { recountUnreadMessages, upsertChatsFromMessages } from '@/data/chats/upsertChatsFromMessages'
import { findMessagesWhere } from '@/data/messages/history'
import { updateMessageId } from '@/data/messages/messages'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { isOwnMessage } from '@/data/people/authors'
import { database } from '@/db/currentDatabase'
import { DatabaseClosed } from '@/db/database'
import { CHAT_OF_MESSAGE } from '@/db/messageTables'
import { isDatabaseInMemory } from '@/db/upkeep/databaseLocation'
import { hasLostChats, markLostChatsRestored } from '@/db/upkeep/openOrRepair'
import { showAlert } from '@/frame/overlays'
import { waitForRetryDelayOrNetwork } from '@/frame/waitForRetryDelayOrNetwork'
import { catchUp } from '@/messaging/backlog/catchUp'
import { hasValidOrNoId, normalisePacket } from '@/messaging/connection/normalisePacket'
import { eventQueue } from '@/messaging/queues'

const MAX_PARALLEL = 4
const INITIAL_RETRY_DELAY_MS = 1000
/** A refusal may be a passing fault of the server, so each step is tried this often before the app gives up. */
const MAX_ATTEMPTS = 5

const findChatsToRestore = (db: Database): Promise<ChatReference[]> => db.all(`SELECT type, sender AS id FROM Replys WHERE type IN ('chat', 'group')
  UNION SELECT 'group', id FROM Groups WHERE remove <> 1 UNION SELECT 'chat', id FROM Users WHERE remove <> 1`)

/**
 * Gives the user's own messages that are stored without the server's id that id. Otherwise the restored copies would
 * appear a second time.
 */
async function matchOwnMessages(packets: SocketPacket[], db: Database): Promise<void> {
  const rows = await findMessagesWhere({ uuid: { in: packets.flatMap(({ uuid }) => uuid || []) } }, db)
  for (const row of rows.filter(isOwnMessage)) {
    const { id, timestamp } = packets.find(({ uuid }) => uuid === row.uuid)!
    if (!sameId(row.messageId, Number(id)))
      await updateMessageId(Number(id), row.id, Number(timestamp), 0, 0, db)
  }
}

/**
 * Restores the latest messages of one chat from the server. Those from others are restored as read, unless they were
 * sent at `unreadSince` or later: these may be new, and still arriving on the message channel.
 */
async function restoreChat({ type, id }: ChatReference, unreadSince: number, db: Database): Promise<void> {
  const { data } = await (type === 'group' ? getGroupMessage : getp2pMessage)(id, undefined, true)
  const isMine = ({ sender, extra }: SocketPacket) => sameId(type === 'group' ? extra : sender, db.userId)
  // The user's own messages are restored as unread: the server doesn't report whether the other side has read them.
  const packets = data.filter(hasValidOrNoId).map(normalisePacket).map((packet): SocketPacket => ({ ...packet, unread: isMine(packet) || Number(packet.timestamp) >= unreadSince ? 1 : 0, loading: 0 }))
  await eventQueue(async () => {
    await matchOwnMessages(packets.filter(isMine), db)
    await storeMessagesAndUpdateChats(packets, db)
  })
}

/** Recreates the chat list from the restored messages and recounts the unread ones. */
async function rebuildChatList(db: Database): Promise<void> {
  const latest = await db.all<LatestMessage>(`SELECT *, max(timestamp) FROM Messages WHERE type IN ('chat', 'group') GROUP BY type, ${CHAT_OF_MESSAGE}`)
  await upsertChatsFromMessages(latest, db)
  await recountUnreadMessages(await db.all<ChatReference>('SELECT type, sender AS id FROM Replys WHERE badge > 0'), db)
}

async function retryAfterFailure(work: () => Promise<void>, db: Database): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await work()
    }
    catch (error) {
      if (attempt === MAX_ATTEMPTS || db.closed)
        throw error
    }
    await waitForRetryDelayOrNetwork(INITIAL_RETRY_DELAY_MS * 2 ** (attempt - 1))
  }
}

/** Restores all chats, and rebuilds the chat list. Gives up chats that the server refuses, such as groups that were left. */
async function restoreChats(unreadSince: number, db: Database): Promise<void> {
  let missingChats = await findChatsToRestore(db)
  await retryAfterFailure(async () => {
    const failures: { chat: ChatReference, error: unknown }[] = []
    const remainingChats = missingChats.values()
    await Promise.all(Array.from({ length: MAX_PARALLEL }, async () => {
      for (const chat of remainingChats) {
        if (db.closed)
          throw new DatabaseClosed()
        await restoreChat(chat, unreadSince, db).catch(error => failures.push({ chat, error }))
      }
    }))
    await eventQueue(() => rebuildChatList(db))
    missingChats = failures.map(({ chat }) => chat)
    const failure = failures.find(({ error }) => !isRefusal(error)) ?? failures[0]
    if (failure)
      throw failure.error
  }, db).catch(error => isRefusal(error) ? undefined : Promise.reject(error))
}

let isRunning = false
/** Id of the user who has been warned about lost messages, so that the warning isn't repeated at each reconnection */
let warnedUser: number | undefined

/**
 * If the database file was damaged or lost, warns the user and restores the messages of all chats from the server.
 * Otherwise does nothing.
 */
export async function restoreMessagesAfterDataLoss(): Promise<void> {
  const db = database()
  if (isRunning || !hasLostChats(db.userId))
    return
  isRunning = true
  // In private windows, the messages are lost and restored whenever the page was closed.
  if (warnedUser !== db.userId && !isDatabaseInMemory(db.userId))
    showAlert('本机的聊天记录有损坏或丢失。能读取的内容已经保留，其余的正在从服务器恢复。', { title: '温馨提示' })
  warnedUser = db.userId
  try {
    // Unread messages must arrive on the message channel first, because restored ones count as read.
    await retryAfterFailure(catchUp, db)
    await restoreChats(serverNow(), db)
    markLostChatsRestored(db.userId)
  }
  finally {
    isRunning = false
  }
}
