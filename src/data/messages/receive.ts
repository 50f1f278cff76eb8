import type { ChatKey, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/engine'
import type { SocketPacket } from '@/wire/packet'
import type { Action } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { IN_LIST, list } from '@/db/conditions'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/records'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { ACTION } from '@/wire/packets'
import { chatOf } from '../chats/chatKind'
import { touchChats } from '../chats/touchChats'
import { completeAnswers } from './earlyAnswers'
import { buildMessages } from './messageRow'
import { updateRecall } from './messages'

declare module '@/frame/news' {
  interface News {
    /** A chat has rows that its open window lacks, or rows that changed where they stand. */
    updateMessageList: ChatKey & {
      /** Server ids of the rows that changed, a recalled one for instance */
      changed?: number[]
    }
  }
}

/** Takes a message back; it counts only from the one who wrote it, or from its group. */
export interface Recall {
  messageId: number
  action: Action<'recalled' | 'groupRecalled'>
  sender: Id
}

/** Between two portions the pages get their turn. */
const PORTION = 1000

const CALLS: Record<string, string> = { [ACTION.voiceCall]: 'voice', [ACTION.videoCall]: 'video' }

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

/** Answers the rows as they stand now: what was taken back mentions nobody. */
async function takeBack(rows: NewMessage[], recalls: Recall[], tx: Database): Promise<NewMessage[]> {
  const stored = new Set(rows.map(({ messageId }) => messageId))
  const gone = new Set<number>()
  for (const { messageId, action, sender } of recalls) {
    if (stored.has(messageId) && (await updateRecall(messageId, action, sender, tx)).length)
      gone.add(messageId)
  }
  return rows.map(row => gone.has(row.messageId) ? { ...row, content: '' } : row)
}

async function storePortion(packets: SocketPacket[], recalls: Recall[], db: Database): Promise<NewMessage[]> {
  const rows = await buildMessages(packets.map(withMissedCall), 0, db)
  return db.transaction(async (tx) => {
    const fresh = await onlyNew(rows, tx)
    await insert(MessageTable, fresh, tx)
    await touchChats(await takeBack(fresh, recalls, tx), tx)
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
 * What is known to be taken back never stands there as it was written.
 * A second delivery changes nothing: what the user has read stays read, what was recalled stays recalled.
 */
export async function storeMessages(packets: SocketPacket[], db = database(), recalls: Recall[] = []): Promise<void> {
  for (let start = 0; start < packets.length; start += PORTION) {
    const fresh = await storePortion(packets.slice(start, start + PORTION), recalls, db)
    if (!fresh.length)
      continue
    chatsOf(fresh, db.userId).forEach(chat => raise('updateMessageList', chat))
    await completeAnswers(fresh, db)
  }
}
