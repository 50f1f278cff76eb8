import type { MessageRow, MessageWithFile } from '../types'
import type { Id } from '@/common/ids'
import type { Clause, Where } from '@/db/conditions'
import type { Database } from '@/db/database'
import { formatTime, startOfDay } from '@/common/time/time'
import { CONTAINS, createLikePattern, whereClause } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { MessageTable, UNSENT } from '@/db/messageTables'
import { FORMAT } from '@/wire/formats'
import { toSqlList } from '@/wire/packets'
import { createChatMessagesClause } from '../chats/chatFilter'
import { createChatKey } from '../chats/chatKind'
import { SELECT_MESSAGE_WITH_FILE } from './messageWithFile'

const FILE_FORMAT = 4

/** A position in a chat; messages are sorted by server time, then by id. */
type MessagePosition = Pick<MessageRow, 'timestamp' | 'id'>

export interface MessageQuery {
  /** Only messages older than this one */
  before?: MessagePosition
  /** Only messages newer than this one, starting with the next */
  after?: MessagePosition
  limit?: number
  keyword?: string
  format?: number
  /** In groups: only messages by this member */
  author?: Id
  /** Excludes notices, calls and recalled messages. */
  onlyText?: boolean
  /** An additional condition */
  condition?: Clause
  /** Set if `condition` matches few messages, so that SQLite finds those first instead of scanning the chat. */
  isSelective?: boolean
}

export interface MessagePage {
  /** Newest first */
  data: MessageWithFile[]
  /** Whether there are more messages in the requested direction */
  hasMore: boolean
}

const combineClauses = (clauses: (Clause | false)[]): Clause => {
  const used = clauses.filter(clause => clause !== false)
  return { sql: used.map(({ sql }) => sql).join(' AND '), values: used.flatMap(({ values }) => values) }
}

const isGiven = (value: unknown) => value !== undefined && value !== ''

/** Loads a page of messages. Takes equally long in large and small chats. */
export async function GetMessageList(peer: Id, action: Id, query: MessageQuery = {}, db = database()): Promise<MessagePage> {
  const { before, after, limit, keyword, format, author, onlyText, condition, isSelective } = query
  const chat = createChatMessagesClause(createChatKey(peer, action), db.userId)
  const { sql, values } = combineClauses([
    isSelective ? { ...chat, sql: `(${chat.sql}) IS TRUE` } : chat,
    !!before && { sql: '(timestamp, Messages.id) < (?, ?)', values: [before.timestamp, before.id] },
    !!after && { sql: '(timestamp, Messages.id) > (?, ?)', values: [after.timestamp, after.id] },
    isGiven(keyword) && { sql: `Messages.content ${CONTAINS}`, values: [createLikePattern(keyword!)] },
    isGiven(format) && { sql: 'format = ?', values: [format!] },
    isGiven(author) && { sql: 'extra = ?', values: [Number(author)] },
    !!onlyText && { sql: `action IN ${toSqlList('message', 'groupMessage')}`, values: [] },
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

/** Finds messages: `{ id }` is the local id, `{ messageId }` the server's. */
export function getMsgs(where: Where<typeof MessageTable>, db = database()): Promise<MessageWithFile[]> {
  return getMessages(whereClause(MessageTable, where), db)
}

export async function getMsg(where: Where<typeof MessageTable>, db = database()): Promise<MessageWithFile | undefined> {
  const [row] = await getMsgs(where, db)
  return row
}

/**
 * Messages of a chat stored after the one with the local id `since`, in order of arrival. Scans only the end of the
 * table instead of using the chat's index.
 */
export function findMessagesStoredAfter(peer: Id, action: Id, since: number, limit: number, db = database()): Promise<MessageWithFile[]> {
  const { sql, values } = createChatMessagesClause(createChatKey(peer, action), db.userId)
  return db.all(
    `${SELECT_MESSAGE_WITH_FILE} WHERE Messages.id IN (SELECT id FROM Messages NOT INDEXED WHERE id > ? AND ${sql} LIMIT ?) ORDER BY Messages.id`,
    [since, ...values, limit],
  )
}

/** Text messages in all chats that contain the keyword */
export function findMessages(keyword: string, db = database()): Promise<MessageWithFile[]> {
  return getMessages({ sql: ` WHERE format = ${FORMAT.text} AND Messages.content ${CONTAINS}`, values: [createLikePattern(keyword)] }, db)
}

export function findUnsent(db = database()): Promise<Pick<MessageRow, 'format' | 'content'>[]> {
  return db.all(`SELECT format, content FROM Messages WHERE ${UNSENT}`, [db.userId])
}

/** Messages without a server id have the phone's time as `messageId`. This upper limit is in the year 2286. */
const MAX_LOCAL_ID = 1e13

/** The user's latest messages without a response from the server, newest first, at most 20 */
export function findUnconfirmedMessages(maxAgeMs: number, db = database()): Promise<MessageRow[]> {
  // The phone's clock may have been ahead when the message was written.
  return db.all(`SELECT * FROM Messages WHERE messageId BETWEEN ? AND ? AND uuid <> '' AND (loading = 1 OR fail = 1)
    AND CASE type WHEN 'group' THEN extra ELSE sender END = ? ORDER BY messageId DESC LIMIT 20`, [Date.now() - maxAgeMs, MAX_LOCAL_ID, db.userId])
}

export function GetFileListByMessage(db = database()): Promise<MessageWithFile[]> {
  return getMsgs({ format: FILE_FORMAT }, db)
}

/** The days with messages in a chat, newest first, such as "2024-05-01" in the device's time zone */
export async function GetMessageDate(peer: Id, action: Id, db = database()): Promise<string[]> {
  const { sql, values } = createChatMessagesClause(createChatKey(peer, action), db.userId)
  const days: string[] = []
  let before = Number.MAX_SAFE_INTEGER
  for (;;) {
    const [last] = await db.all<{ timestamp: number }>(
      `SELECT timestamp FROM Messages WHERE ${sql} AND action = ? AND timestamp < ? ORDER BY timestamp DESC LIMIT 1`,
      [...values, String(action), before],
    )
    if (!last)
      return days
    days.push(formatTime(last.timestamp))
    before = startOfDay(last.timestamp)
  }
}

/** The first message of a day in a chat */
export async function GetMessageDateID(peer: Id, action: Id, day: string, db = database()): Promise<MessageRow | undefined> {
  const { sql, values } = createChatMessagesClause(createChatKey(peer, action), db.userId)
  const [first] = await db.all<MessageRow>(
    `SELECT * FROM Messages WHERE ${sql} AND action = ? AND timestamp >= ? ORDER BY timestamp, id LIMIT 1`,
    [...values, String(action), new Date(`${day}T00:00`).getTime()],
  )
  return first
}
