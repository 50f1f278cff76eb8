import type { MessagePage, MessageQuery } from '../messages/history'
import type { ChatKey, ChatKind } from '../types'
import type { Id } from '@/common/ids'
import type { Clause } from '@/db/conditions'
import { containing, CONTAINS } from '@/db/conditions'
import { database } from '@/db/session'
import { FORMAT } from '../content/formats'
import { GetMessageList } from '../messages/history'
import { askIndex, PEER, SEARCHED } from './textIndex'
import { isCertain } from './words'

export interface ChatHits extends ChatKey {
  count: number
}

/** The chats in which the keyword was written, and how often */
export async function findChatsWith(keyword: string, db = database()): Promise<ChatHits[]> {
  const known = await askIndex(keyword, db)
  const looked: Clause = {
    sql: `SELECT type, ${PEER} AS peer FROM Messages NOT INDEXED WHERE id > ? AND ${SEARCHED} AND content ${CONTAINS}`,
    values: [db.userId, known?.since ?? 0, containing(keyword)],
  }
  const certain = isCertain(keyword)
  // The words lead to the rows, never the other way round.
  const indexed: Clause | undefined = known && {
    sql: `SELECT type, peer FROM MessageWords CROSS JOIN SearchedMessages ON SearchedMessages.id = MessageWords.rowid
      WHERE MessageWords MATCH ? AND type IS NOT NULL${certain ? '' : ` AND (SELECT content FROM Messages WHERE id = MessageWords.rowid) ${CONTAINS}`} UNION ALL `,
    values: [known.words, ...certain ? [] : [containing(keyword)]],
  }
  const rows = await db.all<{ type: ChatKind, peer: number, count: number }>(
    `SELECT type, peer, count(*) AS count FROM (${indexed?.sql ?? ''}${looked.sql}) GROUP BY type, peer`,
    [...indexed?.values ?? [], ...looked.values],
  )
  return rows.map(({ type, peer, count }) => ({ type, id: peer, count }))
}

/** The texts of one chat that contain the keyword, newest first */
export async function findInChat(peer: Id, action: Id, keyword: string, query: Pick<MessageQuery, 'before' | 'limit' | 'written'> = {}, db = database()): Promise<MessagePage> {
  const known = await askIndex(keyword, db)
  const among: Clause = known
    ? { sql: `${SEARCHED} AND (Messages.id IN (SELECT rowid FROM MessageWords WHERE MessageWords MATCH ?) OR Messages.id > ?)`, values: [known.words, known.since] }
    : { sql: SEARCHED, values: [] }
  return GetMessageList(peer, action, { ...query, keyword, format: FORMAT.text, among }, db)
}
