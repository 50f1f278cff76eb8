import type { MessagePage, MessageQuery } from '../messages/history'
import type { ChatKind, ChatReference } from '../types'
import type { Id } from '@/common/ids'
import type { Clause } from '@/db/conditions'
import { CONTAINS, createLikePattern } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { FORMAT } from '@/wire/formats'
import { createChatReference } from '../chats/chatReference'
import { GetMessageList } from '../messages/history'
import { isIndexSufficient } from './indexWords'
import { createFullTextQuery, IS_SEARCHABLE, LAST_INDEXED, PEER_OF_MESSAGE } from './textIndex'

export interface ChatMatchCount extends ChatReference {
  count: number
}

/** The kinds of chats that can be searched */
const KINDS: ChatKind[] = ['chat', 'group', 'official', 'system', 'service']

/** SQL for a list of the matches' chats, each as one number that combines the peer's id and the kind of chat */
const collectChatCodes = (peer: string) =>
  `group_concat(${KINDS.length} * ${peer} + CASE type ${KINDS.map((kind, place) => `WHEN '${kind}' THEN ${place}`).join(' ')} END)`

/**
 * Counts the text messages that contain the keyword, for each chat with matches. Counts in JavaScript, because grouping
 * in SQLite takes twice as long for common characters.
 */
export async function countMatchesPerChat(keyword: string, db = database()): Promise<ChatMatchCount[]> {
  const words = await createFullTextQuery(keyword, db)
  const scanned: Clause = {
    sql: `SELECT ${collectChatCodes(PEER_OF_MESSAGE)} FROM Messages NOT INDEXED
      WHERE ${words === undefined ? '' : `id > ${LAST_INDEXED} AND `}${IS_SEARCHABLE} AND content ${CONTAINS}`,
    values: [db.userId, createLikePattern(keyword)],
  }
  const isSufficient = isIndexSufficient(keyword)
  // `CROSS JOIN` makes SQLite start with the full-text index instead of scanning the messages.
  const indexed: Clause = words === undefined
    ? { sql: 'NULL', values: [] }
    : {
        sql: `SELECT ${collectChatCodes('peer')} FROM MessageWords CROSS JOIN SearchedMessages ON SearchedMessages.id = MessageWords.rowid
          WHERE MessageWords MATCH ?${isSufficient ? '' : ` AND (SELECT content FROM Messages WHERE id = MessageWords.rowid) ${CONTAINS}`}`,
        values: [words, ...isSufficient ? [] : [createLikePattern(keyword)]],
      }
  const [hits] = await db.all<Record<string, string | null>>(`SELECT (${scanned.sql}) AS looked, (${indexed.sql}) AS indexed`, [...scanned.values, ...indexed.values])

  const counts = new Map<number, number>()
  for (const chat of JSON.parse(`[${Object.values(hits).filter(Boolean).join()}]`) as number[])
    counts.set(chat, (counts.get(chat) ?? 0) + 1)
  return Array.from(counts, ([chat, count]) => ({ type: KINDS[chat % KINDS.length], id: Math.floor(chat / KINDS.length), count }))
}

/** At most this many matches are sorted. With more, the chat is scanned from its end, where the newest are. */
const MAX_SORTED_MATCHES = 500

/** The text messages of a chat that contain the keyword, newest first */
export async function searchInChat(peer: Id, action: Id, keyword: string, query: Pick<MessageQuery, 'before' | 'limit' | 'onlyText'> = {}, db = database()): Promise<MessagePage> {
  const words = await createFullTextQuery(keyword, db)
  const { type, id } = createChatReference(peer, action)
  const candidates: Clause = {
    sql: `SELECT SearchedMessages.id FROM MessageWords CROSS JOIN SearchedMessages ON SearchedMessages.id = MessageWords.rowid
      WHERE MessageWords MATCH ? AND type = ? AND peer = ? UNION ALL SELECT id FROM Messages NOT INDEXED WHERE id > ${LAST_INDEXED}`,
    values: [words ?? '', type, id],
  }
  const isSelective = words !== undefined
    && (await db.all(`${candidates.sql} LIMIT ?`, [...candidates.values, MAX_SORTED_MATCHES + 1])).length <= MAX_SORTED_MATCHES
  const condition = isSelective ? { sql: `${IS_SEARCHABLE} AND Messages.id IN (${candidates.sql})`, values: candidates.values } : { sql: IS_SEARCHABLE, values: [] }
  return GetMessageList(peer, action, { ...query, keyword, format: FORMAT.text, condition, isSelective }, db)
}
