import type { MessageRow, MessageWithFile } from '../types'
import type { Id } from '@/common/ids'
import type { Clause, Where } from '@/db/conditions'
import type { Database } from '@/db/engine'
import { formatTime, startOfDay } from '@/common/time/time'
import { containing, CONTAINS, whereClause } from '@/db/conditions'
import { MessageTable, UNSENT } from '@/db/messageTables'
import { database } from '@/db/session'
import { FORMAT } from '@/wire/formats'
import { inSql } from '@/wire/packets'
import { inChat } from '../chats/chatFilter'
import { chatKey } from '../chats/chatKind'
import { MESSAGE_WITH_FILE } from './messageWithFile'

const FILE = 4

/** A place in a chat: messages stand in the order of the server's time, then of their ids. */
type Place = Pick<MessageRow, 'timestamp' | 'id'>

export interface MessageQuery {
  /** Only older messages than this one */
  before?: Place
  /** Only newer messages than this one, the nearest first in line */
  after?: Place
  limit?: number
  keyword?: string
  format?: number
  /** In a group: only what this member wrote */
  author?: Id
  /** Only what people wrote: no notices, calls and recalled messages */
  written?: boolean
  /** Only messages of which this holds */
  among?: Clause
  /** `among` names few messages: look them up one by one instead of walking through the chat. */
  few?: boolean
}

export interface MessagePage {
  /** Newest first */
  data: MessageWithFile[]
  /** There is more in the direction that was asked for. */
  more: boolean
}

const all = (clauses: (Clause | false)[]): Clause => {
  const held = clauses.filter(clause => clause !== false)
  return { sql: held.map(({ sql }) => sql).join(' AND '), values: held.flatMap(({ values }) => values) }
}

const given = (value: unknown) => value !== undefined && value !== ''

/** A page of a chat's messages. It takes as long in a chat with a hundred thousand as in one with thirty. */
export async function GetMessageList(peer: Id, action: Id, query: MessageQuery = {}, db = database()): Promise<MessagePage> {
  const { before, after, limit, keyword, format, author, written, among, few } = query
  const chat = inChat(chatKey(peer, action), db.userId)
  const { sql, values } = all([
    few ? { ...chat, sql: `(${chat.sql}) IS TRUE` } : chat,
    !!before && { sql: '(timestamp, Messages.id) < (?, ?)', values: [before.timestamp, before.id] },
    !!after && { sql: '(timestamp, Messages.id) > (?, ?)', values: [after.timestamp, after.id] },
    given(keyword) && { sql: `Messages.content ${CONTAINS}`, values: [containing(keyword!)] },
    given(format) && { sql: 'format = ?', values: [format!] },
    given(author) && { sql: 'extra = ?', values: [Number(author)] },
    !!written && { sql: `action IN ${inSql('message', 'groupMessage')}`, values: [] },
    !!among && among,
  ])
  const order = after ? 'ASC' : 'DESC'
  const data = await db.all<MessageWithFile>(`${MESSAGE_WITH_FILE} WHERE ${sql} ORDER BY timestamp ${order}, Messages.id ${order} LIMIT ?`, [...values, limit ? limit + 1 : -1])
  const more = !!limit && data.length > limit
  if (more)
    data.pop()
  return { data: after ? data.reverse() : data, more }
}

export async function GetAllMessageList(peer: Id, action: Id, query: Pick<MessageQuery, 'format' | 'keyword'> = {}): Promise<MessageWithFile[]> {
  return (await GetMessageList(peer, action, query)).data
}

export const GetMessageByGroup = (group: Id, query: MessageQuery) => GetMessageList(group, 3, { ...query, written: true })
export const GetMessageByMember = (peer: Id, query: MessageQuery) => GetMessageList(peer, 0, { ...query, written: true })

function getMessages({ sql, values }: Clause, db: Database): Promise<MessageWithFile[]> {
  return db.all(`${MESSAGE_WITH_FILE}${sql} ORDER BY timestamp DESC, Messages.id DESC`, values)
}

/** The messages with these ids: `{ id }` is the local one, `{ messageId }` the server's. */
export function getMsgs(where: Where<typeof MessageTable>, db = database()): Promise<MessageWithFile[]> {
  return getMessages(whereClause(MessageTable, where), db)
}

export async function getMsg(where: Where<typeof MessageTable>, db = database()): Promise<MessageWithFile | undefined> {
  const [row] = await getMsgs(where, db)
  return row
}

/**
 * What was stored in a chat after the message with this local id, first come first; late messages may be old ones.
 * It looks at the end of the table alone: the index of the chat would lead through all its messages.
 */
export function getArrivals(peer: Id, action: Id, since: number, limit: number, db = database()): Promise<MessageWithFile[]> {
  const { sql, values } = inChat(chatKey(peer, action), db.userId)
  return db.all(
    `${MESSAGE_WITH_FILE} WHERE Messages.id IN (SELECT id FROM Messages NOT INDEXED WHERE id > ? AND ${sql} LIMIT ?) ORDER BY Messages.id`,
    [since, ...values, limit],
  )
}

/** Text messages of all chats that contain the keyword */
export function findMessages(keyword: string, db = database()): Promise<MessageWithFile[]> {
  return getMessages({ sql: ` WHERE format = ${FORMAT.text} AND Messages.content ${CONTAINS}`, values: [containing(keyword)] }, db)
}

export function findUnsent(db = database()): Promise<Pick<MessageRow, 'format' | 'content'>[]> {
  return db.all(`SELECT format, content FROM Messages WHERE ${UNSENT}`, [db.userId])
}

/** Until the server gives it an id, a message has the phone's time as `messageId`: this one is in the year 2286. */
const LAST_TIME_MS = 1e13

/** What the user has written lately and no answer has come for, newest first; as much as is worth a look */
export function findUnanswered(lately: number, db = database()): Promise<MessageRow[]> {
  // The phone's clock may have been ahead when the message was written.
  return db.all(`SELECT * FROM Messages WHERE messageId BETWEEN ? AND ? AND uuid <> '' AND (loading = 1 OR fail = 1)
    AND CASE type WHEN 'group' THEN extra ELSE sender END = ? ORDER BY messageId DESC LIMIT 20`, [Date.now() - lately, LAST_TIME_MS, db.userId])
}

export function GetFileListByMessage(db = database()): Promise<MessageWithFile[]> {
  return getMsgs({ format: FILE }, db)
}

/** The days on which somebody wrote in the chat, newest first, as "2024-05-01" of the device's calendar */
export async function GetMessageDate(peer: Id, action: Id, db = database()): Promise<string[]> {
  const { sql, values } = inChat(chatKey(peer, action), db.userId)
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

/** The first message that somebody wrote on that day */
export async function GetMessageDateID(peer: Id, action: Id, day: string, db = database()): Promise<MessageRow | undefined> {
  const { sql, values } = inChat(chatKey(peer, action), db.userId)
  const [first] = await db.all<MessageRow>(
    `SELECT * FROM Messages WHERE ${sql} AND action = ? AND timestamp >= ? ORDER BY timestamp, id LIMIT 1`,
    [...values, String(action), new Date(`${day}T00:00`).getTime()],
  )
  return first
}
