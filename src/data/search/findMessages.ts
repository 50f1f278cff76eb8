import type { MessagePage, MessageQuery } from '../messages/history'
import type { ChatKey, ChatKind } from '../types'
import type { Id } from '@/common/ids'
import type { Clause } from '@/db/conditions'
import { containing, CONTAINS } from '@/db/conditions'
import { database } from '@/db/session'
import { FORMAT } from '../content/formats'
import { GetMessageList } from '../messages/history'
import { askIndex, IS_TEXT, LAST_INDEXED, PEER, SEARCHED } from './textIndex'
import { isCertain } from './words'

export interface ChatHits extends ChatKey {
  count: number
}

/**
 * The chats in which the keyword was written, and how often. The commonest letters stand in a third of all messages:
 * counted here, their chats take half the time that the database needs to sort them.
 */
export async function findChatsWith(keyword: string, db = database()): Promise<ChatHits[]> {
  const words = await askIndex(keyword, db)
  const looked: Clause = {
    sql: `SELECT group_concat(type || ' ' || ${PEER}) AS chats FROM Messages NOT INDEXED
      WHERE ${words === undefined ? '' : `id > ${LAST_INDEXED} AND `}${SEARCHED} AND content ${CONTAINS}`,
    values: [db.userId, containing(keyword)],
  }
  const certain = isCertain(keyword)
  // The words lead to the rows, never the other way round.
  const indexed: Clause | undefined = words === undefined
    ? undefined
    : {
        sql: `SELECT group_concat(type || ' ' || peer) FROM MessageWords CROSS JOIN SearchedMessages ON SearchedMessages.id = MessageWords.rowid
          WHERE MessageWords MATCH ? AND ${IS_TEXT}${certain ? '' : ` AND (SELECT content FROM Messages WHERE id = MessageWords.rowid) ${CONTAINS}`}`,
        values: [words, ...certain ? [] : [containing(keyword)]],
      }
  const parts = [looked, ...indexed ? [indexed] : []]
  const rows = await db.all<{ chats: string | null }>(parts.map(({ sql }) => sql).join(' UNION ALL '), parts.flatMap(({ values }) => values))

  const counts = new Map<string, number>()
  for (const chat of rows.flatMap(({ chats }) => chats?.split(',') ?? []))
    counts.set(chat, (counts.get(chat) ?? 0) + 1)
  return Array.from(counts, ([chat, count]) => {
    const [type, id] = chat.split(' ')
    return { type: type as ChatKind, id: Number(id), count }
  })
}

/** The texts of one chat that contain the keyword, newest first */
export async function findInChat(peer: Id, action: Id, keyword: string, query: Pick<MessageQuery, 'before' | 'limit' | 'written'> = {}, db = database()): Promise<MessagePage> {
  const words = await askIndex(keyword, db)
  const among: Clause = words === undefined
    ? { sql: SEARCHED, values: [] }
    : { sql: `${SEARCHED} AND (Messages.id IN (SELECT rowid FROM MessageWords WHERE MessageWords MATCH ?) OR Messages.id > ${LAST_INDEXED})`, values: [words] }
  return GetMessageList(peer, action, { ...query, keyword, format: FORMAT.text, among }, db)
}
