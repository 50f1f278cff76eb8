import type { ChatKey, ReplyRow } from '../types'
import type { LatestMessage, NewChat } from './replyRow'
import type { Database, SqlValue, Statement } from '@/db/engine'
import type { Action } from '@/wire/packets'
import { readJson } from '@/common/json'
import { MemeberTable } from '@/db/contactTables'
import { ReplyTable } from '@/db/messageTables'
import { insert, select } from '@/db/records'
import { useUser } from '@/store/user'
import { ACTION, isOfCall, packetIs } from '@/wire/packets'
import { isOwn } from '../people/authors'
import { chatOf, openChat, sameChat } from './chatKind'
import { replyBody } from './replyRow'
import { UNREAD } from './unread'

interface MentionMark {
  action: Action<'groupMessage'>
  /** The member who mentioned the user */
  extra: number
  isClick: 0
  isT: 1
  sender: '3'
}

interface Touched extends NewChat {
  /** What others wrote while the chat wasn't open */
  unseen: LatestMessage[]
  /** What the user goes by there */
  names: string[]
}

const keyOf = (chat: ChatKey) => `${chat.type} ${chat.id}`

function isNewer(message: LatestMessage, than: { timestamp: number, messageId: number }): boolean {
  return message.timestamp > than.timestamp || (message.timestamp === than.timestamp && message.messageId > than.messageId)
}

const isWritten = packetIs('groupMessage', 'robotMessage')

function byChat(messages: LatestMessage[], me: number): Map<string, Touched> {
  const open = openChat()
  const name = useUser().user?.name
  const touched = new Map<string, Touched>()
  for (const message of messages) {
    const chat = chatOf(message, me)
    const key = keyOf(chat)
    const entry = touched.get(key) ?? { chat, latest: message, unseen: [], names: name ? [name] : [] }
    touched.set(key, entry)
    if (isNewer(message, entry.latest))
      entry.latest = message
    if (message.unread !== 0 && !isOwn(message) && !sameChat(open, chat))
      entry.unseen.push(message)
  }
  return touched
}

/** In a group that somebody is mentioned in, the user may have a name of their own. */
async function readGroupNames(touched: Touched[], db: Database): Promise<void> {
  const groups = touched.filter(({ chat, unseen }) => chat.type === 'group' && unseen.some(({ content }) => content.includes('@')))
  if (!groups.length)
    return
  const members = await select(MemeberTable, { uid: db.userId, groupId: { in: groups.map(({ chat }) => chat.id) } }, db)
  for (const { chat, names } of groups)
    // Some lists of members tell the name in the group as the name.
    names.push(...members.filter(({ groupId }) => groupId === chat.id).flatMap(({ name, alias }) => [name, alias]).filter(Boolean))
}

/** The members who mention the user, or everybody, one mark for each */
function mentions({ unseen, names }: Touched, symbols: string): string {
  const marks = readJson<MentionMark[]>(symbols) ?? []
  for (const { action, content, extra } of unseen) {
    const mentioned = isWritten({ action })
      && (names.some(name => content.includes(`@${name}`)) || content.replaceAll(' ', '').includes('所有人'))
    if (mentioned && !marks.some(mark => Number(mark.extra) === extra))
      marks.push({ action: ACTION.groupMessage, extra, isClick: 0, isT: 1, sender: '3' })
  }
  return marks.length ? JSON.stringify(marks) : symbols
}

export const countingBadges = (chats: ChatKey[], me: number): Statement => ({
  sql: `UPDATE Replys SET badge = (SELECT count(*) FROM Messages WHERE type = ? AND sender = ? AND ${UNREAD}) WHERE type = ? AND sender = ?`,
  rows: chats.map(({ type, id }) => [type, id, me, type, id]),
})

export async function countBadges(chats: ChatKey[], db: Database): Promise<void> {
  await db.batch([countingBadges(chats, db.userId)])
}

async function readKnown(touched: Map<string, Touched>, db: Database): Promise<Map<string, ReplyRow>> {
  const chats = [...touched.values()].map(({ chat }) => chat)
  const rows = await select(ReplyTable, { type: { in: chats.map(({ type }) => type) }, sender: { in: chats.map(({ id }) => id) } }, db)
  return new Map(rows.map((row): [string, ReplyRow] => [`${row.type} ${row.sender}`, row]).filter(([key]) => touched.has(key)))
}

function updated(row: ReplyRow, entry: Touched): SqlValue[] {
  const { latest } = entry
  const symbols = mentions(entry, row.symbols)
  const remove = latest.timestamp > row.timestamp ? 0 : row.remove
  return isNewer(latest, { timestamp: row.updatetime, messageId: row.messageId })
    ? [latest.messageId, latest.timestamp, remove, symbols, row.id]
    : [row.messageId, row.updatetime, remove, symbols, row.id]
}

/**
 * Brings the chats of stored messages up to date: latest message, badge and mentions.
 * One that is older than the latest doesn't change what a chat shows last, one from before its end doesn't revive it.
 */
export async function touchChats(messages: LatestMessage[], db: Database): Promise<void> {
  const touched = byChat(messages, db.userId)
  await readGroupNames([...touched.values()], db)
  const known = await readKnown(touched, db)
  const begun = [...touched.values()].filter(({ chat }) => !known.has(keyOf(chat)))
  const begunRows = await replyBody(begun, db)
  await insert(ReplyTable, begunRows.map((row, index) => ({ ...row, symbols: mentions(begun[index], '') })), db)
  await db.batch([{
    sql: 'UPDATE Replys SET messageId = ?, updatetime = ?, remove = ?, symbols = ? WHERE id = ?',
    rows: [...known].map(([key, row]) => updated(row, touched.get(key)!)),
  }])
  // Calls are kept in a chat, but they open it without a badge.
  const counted = [...touched.values()].filter(({ chat, unseen }) => unseen.some(message => known.has(keyOf(chat)) || !isOfCall(message)))
  await countBadges(counted.map(({ chat }) => chat), db)
}
