import type { ChatKey, NewMessage } from './types'
import type { SocketPacket } from '@/api/packet'
import type { Database } from '@/db/engine'
import { sameId } from '@/common/ids'
import { IN_LIST, list } from '@/db/conditions'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/records'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { chatOf } from './chatKind'
import { buildMessages } from './messageRow'
import { touchChats } from './touchChats'

declare module '@/frame/news' {
  interface News {
    /** A chat has rows that its open window lacks, or rows that changed where they stand. */
    updateMessageList: ChatKey & {
      /** Server ids of the rows that changed, a recalled one for instance */
      changed?: number[]
    }
  }
}

/** Between two portions the pages get their turn. */
const PORTION = 1000

const CALLS: Record<string, string> = { 900: 'voice', 901: 'video' }

/** A call that nobody took becomes a line of the chat. */
function withMissedCall(packet: SocketPacket): SocketPacket {
  const type = sameId(packet.state, 0) && CALLS[packet.action]
  return type ? { ...packet, content: JSON.stringify({ text: '未接电话', type }) } : packet
}

/** The rows that aren't stored yet; a packet that comes twice counts once. */
async function onlyNew(rows: NewMessage[], db: Database): Promise<NewMessage[]> {
  const stored = await db.all<{ messageId: number }>(`SELECT messageId FROM Messages WHERE messageId ${IN_LIST}`, [list(rows.map(row => row.messageId))])
  const known = new Set(stored.map(({ messageId }) => messageId))
  return rows.filter(({ messageId }) => !known.has(messageId) && known.add(messageId))
}

async function storePortion(packets: SocketPacket[], db: Database): Promise<NewMessage[]> {
  const rows = await buildMessages(packets.map(withMissedCall), 0, db)
  return db.transaction(async (tx) => {
    const fresh = await onlyNew(rows, tx)
    await insert(MessageTable, fresh, tx)
    await touchChats(fresh, tx)
    return fresh
  })
}

/** The chats that messages belong to, each once */
function chatsOf(rows: NewMessage[], me: number): ChatKey[] {
  const chats = rows.map(row => chatOf(row, me))
  return [...new Map(chats.map(chat => [`${chat.type} ${chat.id}`, chat])).values()]
}

/**
 * Stores messages and notices as they arrive, of any number of chats in any order, and tells the open pages:
 * whoever was away for long sees the chats fill up.
 * A second delivery changes nothing: what the user has read stays read, what was recalled stays recalled.
 */
export async function storeMessages(packets: SocketPacket[], db = database()): Promise<void> {
  for (let start = 0; start < packets.length; start += PORTION) {
    const fresh = await storePortion(packets.slice(start, start + PORTION), db)
    if (!fresh.length)
      continue
    chatsOf(fresh, db.userId).forEach(chat => raise('updateMessageList', chat))
  }
}
