import type { MessagePage, MessageQuery } from '../messages/history'
import type { ChatKey, ChatKind } from '../types'
import type { Id } from '@/common/ids'
import type { Clause } from '@/db/conditions'
import { containing, CONTAINS } from '@/db/conditions'
import { database } from '@/db/session'
import { FORMAT } from '@/wire/formats'
import { chatKey } from '../chats/chatKind'
import { GetMessageList } from '../messages/history'
import { askIndex, LAST_INDEXED, PEER, SEARCHED } from './textIndex'
import { isCertain } from './words'

export interface ChatHits extends ChatKey {
  count: number
}

/** The kinds of chats that hold texts */
const KINDS: ChatKind[] = ['chat', 'group', 'official', 'system', 'service']

/** The chat of each hit, as one number made of peer and kind. Recalled messages have none. */
const chatsOf = (peer: string) =>
  `group_concat(${KINDS.length} * ${peer} + CASE type ${KINDS.map((kind, place) => `WHEN '${kind}' THEN ${place}`).join(' ')} END)`

/**
 * The chats in which the keyword was written, and how often. The commonest letters stand in a third of all messages:
 * counted here, their chats take less than half the time that the database needs to sort them.
 */
export async function findChatsWith(keyword: string, db = database()): Promise<ChatHits[]> {
  const words = await askIndex(keyword, db)
  const looked: Clause = {
    sql: `SELECT ${chatsOf(PEER)} FROM Messages NOT INDEXED
      WHERE ${words === undefined ? '' : `id > ${LAST_INDEXED} AND `}${SEARCHED} AND content ${CONTAINS}`,
    values: [db.userId, containing(keyword)],
  }
  const certain = isCertain(keyword)
  // Makes SQLite begin with the index of words, never with the messages.
  const indexed: Clause = words === undefined
    ? { sql: 'NULL', values: [] }
    : {
        sql: `SELECT ${chatsOf('peer')} FROM MessageWords CROSS JOIN SearchedMessages ON SearchedMessages.id = MessageWords.rowid
          WHERE MessageWords MATCH ?${certain ? '' : ` AND (SELECT content FROM Messages WHERE id = MessageWords.rowid) ${CONTAINS}`}`,
        values: [words, ...certain ? [] : [containing(keyword)]],
      }
  const [hits] = await db.all<Record<string, string | null>>(`SELECT (${looked.sql}) AS looked, (${indexed.sql}) AS indexed`, [...looked.values, ...indexed.values])

  const counts = new Map<number, number>()
  for (const chat of JSON.parse(`[${Object.values(hits).filter(Boolean).join()}]`) as number[])
    counts.set(chat, (counts.get(chat) ?? 0) + 1)
  return Array.from(counts, ([chat, count]) => ({ type: KINDS[chat % KINDS.length], id: Math.floor(chat / KINDS.length), count }))
}

/** So many rows are read and sorted at once; where there are more, the newest stand near the end of the chat. */
const FEW = 500

/** The texts of one chat that contain the keyword, newest first */
export async function findInChat(peer: Id, action: Id, keyword: string, query: Pick<MessageQuery, 'before' | 'limit' | 'written'> = {}, db = database()): Promise<MessagePage> {
  const words = await askIndex(keyword, db)
  const { type, id } = chatKey(peer, action)
  const candidates: Clause = {
    sql: `SELECT SearchedMessages.id FROM MessageWords CROSS JOIN SearchedMessages ON SearchedMessages.id = MessageWords.rowid
      WHERE MessageWords MATCH ? AND type = ? AND peer = ? UNION ALL SELECT id FROM Messages NOT INDEXED WHERE id > ${LAST_INDEXED}`,
    values: [words ?? '', type, id],
  }
  const few = words !== undefined
    && (await db.all(`${candidates.sql} LIMIT ?`, [...candidates.values, FEW + 1])).length <= FEW
  const among = few ? { sql: `${SEARCHED} AND Messages.id IN (${candidates.sql})`, values: candidates.values } : { sql: SEARCHED, values: [] }
  return GetMessageList(peer, action, { ...query, keyword, format: FORMAT.text, among, few }, db)
}
