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
import { CHAT_OF_MESSAGE } from '@/db/messageTables'
import { isDatabaseInMemory } from '@/db/upkeep/databaseLocation'
import { hasLostChats, markLostChatsRestored } from '@/db/upkeep/openOrRepair'
import { showAlert } from '@/frame/overlays'
import { catchUp } from '@/messaging/backlog/catchUp'
import { hasValidOrNoId, normalisePacket } from '@/messaging/connection/normalisePacket'
import { eventQueue } from '@/messaging/queues'

const MAX_PARALLEL = 4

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
  const { data } = await (type === 'group' ? getGroupMessage : getp2pMessage)(id, undefined, true).catch((error) => {
    if (isRefusal(error))
      return { data: [] }
    throw error
  })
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
    await catchUp()
    const unreadSince = serverNow()
    const remainingChats = await findChatsToRestore(db)
    const restoreNext = async () => {
      for (let nextChat = remainingChats.pop(); nextChat; nextChat = remainingChats.pop())
        await restoreChat(nextChat, unreadSince, db)
    }
    await Promise.all(Array.from({ length: MAX_PARALLEL }, restoreNext))
    await eventQueue(() => rebuildChatList(db))
    markLostChatsRestored(db.userId)
  }
  finally {
    isRunning = false
  }
}
