import type { ChatReference, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { SocketPacket } from '@/wire/packet'
import type { Action } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/queries'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'
import { chatReferenceOfMessage } from '../chats/chatReference'
import { upsertChatsFromMessages } from '../chats/upsertChatsFromMessages'
import { addQuotesToEarlyReplies } from './earlyReplies'
import { createMessageRows } from './messageRow'
import { updateRecall } from './messages'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A chat has new or changed messages. */
    updateMessageList: ChatReference & {
      /** Server ids of changed messages, such as recalled ones */
      changed?: number[]
    }
  }
}

/** A request to recall a message, ignored unless `sender` is the message's author or group */
export interface Recall {
  messageId: number
  action: Action<'recalled' | 'groupRecalled'>
  sender: Id
}

/** Messages per transaction, so that other queries can run in between */
const BATCH_SIZE = 1000

const CALLS: Record<string, string> = { [ACTION.voiceCall]: 'voice', [ACTION.videoCall]: 'video' }

/** Gives the packet of a missed call the content of a chat message; returns other packets unchanged. */
function withMissedCall(packet: SocketPacket): SocketPacket {
  const type = sameId(packet.state, 0) && CALLS[packet.action]
  return type ? { ...packet, content: JSON.stringify({ text: '未接电话', type }) } : packet
}

/** Drops messages that are stored already, and duplicates. */
async function filterNew(rows: NewMessage[], db: Database): Promise<NewMessage[]> {
  const stored = await db.all<{ messageId: number }>(`SELECT messageId FROM Messages WHERE messageId ${IN_LIST}`, [toJsonList(rows.map(row => row.messageId))])
  const knownIds = new Set(stored.map(({ messageId }) => messageId))
  return rows.filter(({ messageId }) => !knownIds.has(messageId) && knownIds.add(messageId))
}

/** Applies recalls to new messages. In the result, recalled ones have no text that could count as a mention. */
async function applyRecalls(rows: NewMessage[], recalls: Recall[], tx: Database): Promise<NewMessage[]> {
  const newIds = new Set(rows.map(({ messageId }) => messageId))
  const recalled = new Set<number>()
  for (const { messageId, action, sender } of recalls) {
    if (newIds.has(messageId) && (await updateRecall(messageId, action, sender, tx)).length)
      recalled.add(messageId)
  }
  return rows.map(row => recalled.has(row.messageId) ? { ...row, content: '' } : row)
}

async function storeBatch(packets: SocketPacket[], recalls: Recall[], db: Database): Promise<NewMessage[]> {
  const rows = await createMessageRows(packets.map(withMissedCall), 0, db)
  return db.transaction(async (tx) => {
    const newRows = await filterNew(rows, tx)
    await insert(MessageTable, newRows, tx)
    await upsertChatsFromMessages(await applyRecalls(newRows, recalls, tx), tx)
    return newRows
  })
}

/** The chats of messages, without duplicates */
function chatsOf(rows: NewMessage[], me: number): ChatReference[] {
  const chats = rows.map(row => chatReferenceOfMessage(row, me))
  return [...new Map(chats.map(chat => [`${chat.type} ${chat.id}`, chat])).values()]
}

/**
 * Saves received messages and notices of any chats; updates the chat list and open pages after each batch. Saves the
 * messages named in `recalls` as recalled. Redelivered messages are ignored, so that they stay read or recalled.
 */
export async function storeMessagesAndUpdateChats(packets: SocketPacket[], db = database(), recalls: Recall[] = []): Promise<void> {
  for (let start = 0; start < packets.length; start += BATCH_SIZE) {
    const newRows = await storeBatch(packets.slice(start, start + BATCH_SIZE), recalls, db)
    if (!newRows.length)
      continue
    chatsOf(newRows, db.userId).forEach(chat => emitAppEvent('updateMessageList', chat))
    await addQuotesToEarlyReplies(newRows, db)
  }
}
