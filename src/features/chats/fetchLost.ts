import type { LatestMessage } from '@/data/chats/replyRow'
import type { ChatKey } from '@/data/types'
import type { Database } from '@/db/engine'
import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { getGroupMessage, getp2pMessage } from '@/api/message'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { countBadges, touchChats } from '@/data/chats/touchChats'
import { getMsgs } from '@/data/messages/history'
import { updateMessageId } from '@/data/messages/messages'
import { storeMessages } from '@/data/messages/receive'
import { isOwn } from '@/data/people/authors'
import { CHAT_OF_MESSAGE } from '@/db/messageTables'
import { database } from '@/db/session'
import { filesOf } from '@/db/upkeep/openWhole'
import { tell } from '@/frame/overlays'
import { catchUp } from '@/messaging/backlog/catchUp'
import { inOrder } from '@/messaging/lane'
import { isPacket, readPacket } from '@/messaging/line/readPacket'
import { setItem } from '@/store/cache'

const AT_ONCE = 4

const peersOf = (db: Database): Promise<ChatKey[]> => db.all(`SELECT type, sender AS id FROM Replys WHERE type IN ('chat', 'group')
  UNION SELECT 'group', id FROM Groups WHERE remove <> 1 UNION SELECT 'chat', id FROM Users WHERE remove <> 1`)

/** What the user had written and was saved may have arrived before. */
async function recognise(packets: SocketPacket[], db: Database): Promise<void> {
  const rows = await getMsgs({ uuid: { in: packets.flatMap(({ uuid }) => uuid || []) } }, db)
  for (const row of rows.filter(isOwn)) {
    const { id, timestamp } = packets.find(({ uuid }) => uuid === row.uuid)!
    if (!sameId(row.messageId, Number(id)))
      await updateMessageId(Number(id), row.id, Number(timestamp), 0, 0, db)
  }
}

/** The latest of one chat. What has come since `before` comes by itself, and unread. */
async function fetchChat({ type, id }: ChatKey, before: number, db: Database): Promise<void> {
  const { data } = await (type === 'group' ? getGroupMessage : getp2pMessage)(id, undefined, true).catch((error) => {
    if (isRefusal(error))
      return { data: [] }
    throw error
  })
  const isMine = ({ sender, extra }: SocketPacket) => sameId(type === 'group' ? extra : sender, db.userId)
  // Nobody knows whether the other side has read the user's own.
  const packets = data.filter(isPacket).map(readPacket).filter(({ timestamp }) => Number(timestamp) < before).map((packet): SocketPacket => ({ ...packet, unread: isMine(packet) ? 1 : 0, loading: 0 }))
  await inOrder(async () => {
    await recognise(packets.filter(isMine), db)
    await storeMessages(packets, db)
  })
}

/** Lists the chats whose messages were saved without them, and counts again what was saved of others. */
async function repairChats(db: Database): Promise<void> {
  const latest = await db.all<LatestMessage>(`SELECT *, max(timestamp) FROM Messages WHERE type IN ('chat', 'group') GROUP BY type, ${CHAT_OF_MESSAGE}`)
  await touchChats(latest, db)
  await countBadges(await db.all<ChatKey>('SELECT type, sender AS id FROM Replys WHERE badge > 0'), db)
}

let running = false
/** Whoever has read it needn't read it again each time that the line is back. */
let told: number | undefined

/** Fills a file that has taken the place of a lost one with what the server keeps, and says so. */
export async function fetchLost(): Promise<void> {
  const db = database()
  if (running || !filesOf(db.userId).lost)
    return
  running = true
  if (told !== db.userId)
    tell('本机的聊天记录有损坏或丢失。能读取的内容已经保留，其余的正在从服务器恢复。', { title: '温馨提示' })
  told = db.userId
  try {
    // Otherwise what nobody has read yet would count as read.
    await catchUp()
    const before = serverNow()
    const peers = await peersOf(db)
    const next = async () => {
      for (let peer = peers.pop(); peer; peer = peers.pop())
        await fetchChat(peer, before, db)
    }
    await Promise.all(Array.from({ length: AT_ONCE }, next))
    await inOrder(() => repairChats(db))
    setItem(`${db.userId}_FILES`, { aside: filesOf(db.userId).aside })
  }
  finally {
    running = false
  }
}
