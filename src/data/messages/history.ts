import type { MessageRow, MessageWithFile } from '../types'
import type { Id } from '@/common/ids'
import type { Clause, Where } from '@/db/conditions'
import type { Database } from '@/db/database'
import { formatDate, startOfLocalDay } from '@/common/time/time'
import { CONTAINS, createLikePattern, createWhereClause } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { IS_UNSENT, MessageTable } from '@/db/messageTables'
import { formatActionsAsSqlList } from '@/wire/packets'
import { createChatMessagesClause } from '../chats/chatFilter'
import { createChatReference } from '../chats/chatReference'
import { SELECT_MESSAGE_WITH_FILE } from './messageWithFile'

const FILE_FORMAT = 4

/** A position in a chat; messages are sorted by server time, then by id. */
type MessagePosition = Pick<MessageRow, 'timestamp' | 'id'>

export interface MessageQuery {
  /** Only messages older than this one */
  before?: MessagePosition
  /** Only messages newer than this one; with a `limit`, those closest to it */
  after?: MessagePosition
  limit?: number
  keyword?: string
  format?: number
  /** In groups: only messages by this member */
  author?: Id
  /** Only messages that users have written, in any format: no notices, calls or recalled messages */
  onlyText?: boolean
  /** An additional SQL condition */
  condition?: Clause
  /** Set if `condition` matches few messages, so that SQLite finds those first instead of scanning the chat. */
  isSelective?: boolean
}

export interface MessagePage {
  /** The messages, newest first */
  data: MessageWithFile[]
  /** Whether there are more messages in the requested direction */
  hasMore: boolean
}

const combineClauses = (clauses: (Clause | false)[]): Clause => {
  const used = clauses.filter(clause => clause !== false)
  return { sql: used.map(({ sql }) => sql).join(' AND '), values: used.flatMap(({ values }) => values) }
}

const isGiven = (value: unknown) => value !== undefined && value !== ''

/** Returns a page of a chat's messages, equally fast in large chats. Without a `limit`, returns all messages. */
export async function GetMessageList(peer: Id, action: Id, query: MessageQuery = {}, db = database()): Promise<MessagePage> {
  const { before, after, limit, keyword, format, author, onlyText, condition, isSelective } = query
  const chat = createChatMessagesClause(createChatReference(peer, action), db.userId)
  const { sql, values } = combineClauses([
    isSelective ? { ...chat, sql: `(${chat.sql}) IS TRUE` } : chat,
    !!before && { sql: '(timestamp, Messages.id) < (?, ?)', values: [before.timestamp, before.id] },
    !!after && { sql: '(timestamp, Messages.id) > (?, ?)', values: [after.timestamp, after.id] },
    isGiven(keyword) && { sql: `Messages.content ${CONTAINS}`, values: [createLikePattern(keyword!)] },
    isGiven(format) && { sql: 'format = ?', values: [format!] },
    isGiven(author) && { sql: 'extra = ?', values: [Number(author)] },
    !!onlyText && { sql: `action IN ${formatActionsAsSqlList('message', 'groupMessage')}`, values: [] },
    !!condition && condition,
  ])
  const order = after ? 'ASC' : 'DESC'
  const data = await db.all<MessageWithFile>(`${SELECT_MESSAGE_WITH_FILE} WHERE ${sql} ORDER BY timestamp ${order}, Messages.id ${order} LIMIT ?`, [...values, limit ? limit + 1 : -1])
  const more = !!limit && data.length > limit
  if (more)
    data.pop()
  return { data: after ? data.reverse() : data, hasMore: more }
}

export async function GetAllMessageList(peer: Id, action: Id, query: Pick<MessageQuery, 'format' | 'keyword'> = {}): Promise<MessageWithFile[]> {
  return (await GetMessageList(peer, action, query)).data
}

export const GetMessageByGroup = (group: Id, query: MessageQuery) => GetMessageList(group, 3, { ...query, onlyText: true })
export const GetMessageByMember = (peer: Id, query: MessageQuery) => GetMessageList(peer, 0, { ...query, onlyText: true })

function getMessages({ sql, values }: Clause, db: Database): Promise<MessageWithFile[]> {
  return db.all(`${SELECT_MESSAGE_WITH_FILE}${sql} ORDER BY timestamp DESC, Messages.id DESC`, values)
}

/** Finds messages of all chats by column values. `id` is the local id, `messageId` the server's. */
export function findMessagesWhere(where: Where<typeof MessageTable>, db = database()): Promise<MessageWithFile[]> {
  return getMessages(createWhereClause(MessageTable, where), db)
}

export async function getMsg(where: Where<typeof MessageTable>, db = database()): Promise<MessageWithFile | undefined> {
  const [row] = await findMessagesWhere(where, db)
  return row
}

/**
 * Returns the messages of a chat that were stored after the one with the local id `since`, in order of arrival. Scans
 * only the end of the table instead of using the chat's index.
 */
export function findMessagesAfterLocalId(peer: Id, action: Id, since: number, limit: number, db = database()): Promise<MessageWithFile[]> {
  const { sql, values } = createChatMessagesClause(createChatReference(peer, action), db.userId)
  return db.all(
    `${SELECT_MESSAGE_WITH_FILE} WHERE Messages.id IN (SELECT id FROM Messages NOT INDEXED WHERE id > ? AND ${sql} LIMIT ?) ORDER BY Messages.id`,
    [since, ...values, limit],
  )
}

export function findUnsentMessageContents(db = database()): Promise<Pick<MessageRow, 'format' | 'content'>[]> {
  return db.all(`SELECT format, content FROM Messages WHERE ${IS_UNSENT}`, [db.userId])
}

/** Until a message gets its server id, `messageId` is the phone's time, which is below this limit until 2286. */
const MAX_LOCAL_ID = 1e13

/** Returns the user's latest messages that the server hasn't confirmed, newest first, at most 20. */
export function findOwnUnconfirmedMessages(maxAgeMs: number, db = database()): Promise<MessageRow[]> {
  // The current time is no upper limit, because the phone's clock may have been ahead when a message was written.
  return db.all(`SELECT * FROM Messages WHERE messageId BETWEEN ? AND ? AND uuid <> '' AND (loading = 1 OR fail = 1)
    AND CASE type WHEN 'group' THEN extra ELSE sender END = ? ORDER BY messageId DESC LIMIT 20`, [Date.now() - maxAgeMs, MAX_LOCAL_ID, db.userId])
}

export function GetFileListByMessage(db = database()): Promise<MessageWithFile[]> {
  return findMessagesWhere({ format: FILE_FORMAT }, db)
}

/**
 * Returns the days with messages in a chat, newest first, such as "2024-05-01" in the device's time zone. Notices and
 * calls don't count.
 */
export async function GetMessageDate(peer: Id, action: Id, db = database()): Promise<string[]> {
  const { sql, values } = createChatMessagesClause(createChatReference(peer, action), db.userId)
  const days: string[] = []
  let before = Number.MAX_SAFE_INTEGER
  for (;;) {
    const [last] = await db.all<{ timestamp: number }>(
      `SELECT timestamp FROM Messages WHERE ${sql} AND action = ? AND timestamp < ? ORDER BY timestamp DESC LIMIT 1`,
      [...values, String(action), before],
    )
    if (!last)
      return days
    days.push(formatDate(last.timestamp))
    before = startOfLocalDay(last.timestamp)
  }
}

/** Returns the first message in a chat since the beginning of the given day. Notices and calls don't count. */
export async function GetMessageDateID(peer: Id, action: Id, day: string, db = database()): Promise<MessageRow | undefined> {
  const { sql, values } = createChatMessagesClause(createChatReference(peer, action), db.userId)
  const [first] = await db.all<MessageRow>(
    `SELECT * FROM Messages WHERE ${sql} AND action = ? AND timestamp >= ? ORDER BY timestamp, id LIMIT 1`,
    [...values, String(action), new Date(`${day}T00:00`).getTime()],
  )
  return first
}
