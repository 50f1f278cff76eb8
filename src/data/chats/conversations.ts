import type { ChatKey, ConversationRow, ReplyRow } from '../types'
import type { LatestMessage } from './replyRow'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { Changed } from '@/db/records'
import { markRaw } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { MessageTable, ReplyTable } from '@/db/messageTables'
import { remove, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { showLatest } from '../messages/messages'
import { chatKey, chatOf } from './chatKind'
import { countBadges, touchChats } from './touchChats'

const allColumns = [
  ...Object.keys(ReplyTable.columns),
  ...Object.keys(MessageTable.columns).map(name => name in ReplyTable.columns ? `Messages${name}` : name),
]

/** With thousands of chats every column that nobody reads delays the list. */
const LISTED = [
  'id',
  'type',
  'action',
  'sender',
  'name',
  'alias',
  'badge',
  'top',
  'disturb',
  'remove',
  'symbols',
  'updatetime',
  'Messagesaction',
  'Messagessender',
  'Messagesname',
  'title',
  'content',
  'format',
  'extra',
  'callTime',
  'uuid',
  'loading',
  'fail',
] as const

export type ListedChat = Pick<ConversationRow, typeof LISTED[number]>

/** What the record of the other side says holds. The chat's own copy is for those of whom there is none any more. */
const OF_PEER: Record<string, string> = {
  name: `coalesce(nullif(Users.name, ''), nullif(Groups.name, ''), nullif(Officials.name, ''), Replys.name)`,
  alias: 'coalesce(Users.alias, Replys.alias)',
  notice: 'coalesce(Groups.notice, Replys.notice)',
  uid: 'coalesce(Groups.uid, Replys.uid)',
  state: 'coalesce(Groups.state, Replys.state)',
}

function sourceOf(column: string): string {
  return column in ReplyTable.columns ? `Replys.${column}` : `Messages.${column.replace(/^Messages/, '')}`
}

const conversations = (columns: readonly string[], sources = OF_PEER) => `SELECT ${columns.map(column => `${sources[column] ?? sourceOf(column)} AS ${column}`).join(', ')} FROM Replys
  LEFT JOIN Messages ON Messages.messageId = Replys.messageId
  LEFT JOIN Users ON Replys.type = 'chat' AND Users.id = Replys.sender
  LEFT JOIN Groups ON Replys.type = 'group' AND Groups.id = Replys.sender
  LEFT JOIN Officials ON Replys.type = 'official' AND Officials.id = Replys.sender`

/** What a chat knows of the other side, and what it shows beside that */
export const PEER_TABLES = ['Replys', 'Users', 'Groups', 'Officials'] as const
export const CHAT_TABLES = [...PEER_TABLES, 'Messages'] as const

const ONE = `${conversations(allColumns)} WHERE Replys.type = ? AND Replys.sender = ?`
/** One line shows the beginning of a text. Of other contents it needs the whole, within reason. */
const SHORT = { ...OF_PEER, content: 'substr(Messages.content, 1, iif(Messages.format = 0, 300, 20000))' }
const LIST = `${conversations(LISTED, SHORT)} ORDER BY Replys.top DESC, Replys.updatetime DESC`

/** All chats, in the order of the list */
export const findChats = (db = database()): Promise<ListedChat[]> => db.all(LIST)

/** More than any screen shows */
const FIRST_SCREEN = 20
/** While chats keep moving, those below the first screen may be so old. */
const LATE_MS = 1000
let readAt = 0

const isSame = (one: ListedChat, other: ListedChat | undefined) => !!other && LISTED.every(column => one[column] === other[column])

/**
 * Reads the conversation list into the store: first the top, for that is where things happen, then the thousands below
 * it. Rows that haven't changed stay the same objects: nothing of them is drawn again.
 */
export async function updateReply(db = database(), overtaken = () => false): Promise<void> {
  const user = useUser()
  const before = user.replyList as ListedChat[]
  const known = new Map(before.map(row => [row.id, row]))
  const asKnown = (row: ListedChat) => isSame(row, known.get(row.id)) ? known.get(row.id)! : row
  const show = (rows: ListedChat[]) => {
    if (!db.closed)
      user.replyList = markRaw(rows)
  }

  const first = (await db.all<ListedChat>(`${LIST} LIMIT ${FIRST_SCREEN}`)).map(asKnown)
  if (first.length < FIRST_SCREEN)
    return show(first)
  const ids = new Set(first.map(({ id }) => id))
  show([...first, ...before.filter(({ id }) => !ids.has(id))])
  if (overtaken() && performance.now() - readAt < LATE_MS)
    return
  show((await findChats(db)).map(asKnown))
  readAt = performance.now()
}

/** The chat with a peer as the conversation list shows it, or nothing when there is none. */
export async function GetCurrentReply(peer: Id, action: Id, db = database()): Promise<ConversationRow | undefined> {
  const { type, id } = chatKey(peer, action)
  const [row] = await db.all<ConversationRow>(ONE, [type, id])
  return row
}

export function getReplyBySender(action: Id, sender: Id, db = database()): Promise<ReplyRow | undefined> {
  return selectFirst(ReplyTable, { action: String(action), sender }, db)
}

/**
 * Brings the chat of one stored message up to date, or begins it. Received messages do so by themselves;
 * this is for what was written here, and for pages that need a chat to stand.
 */
export async function isReply(message: LatestMessage, db = database()): Promise<void> {
  await db.transaction(tx => touchChats([message], tx))
}

/** Lists what the user has just written. Only the server's answer brings a chat back to life that has ended. */
export async function listOwn(message: LatestMessage, db = database()): Promise<void> {
  if (!await showLatest(chatOf(message, db.userId), db))
    await isReply(message, db)
}

export async function deleteReply(peer: Id, action: Id, db = database()): Promise<void> {
  const { type, id } = chatKey(peer, action)
  await remove(ReplyTable, { type, sender: id }, db)
}

/** Counts the unread messages of one chat again. */
export async function setReplyBadge(peer: Id, action: Id, db = database()): Promise<void> {
  await countBadges([chatKey(peer, action)], db)
}

export async function setTop(sender: Id, type: string, top: 0 | 1, db = database()): Promise<void> {
  await update(ReplyTable, { sender, type }, { top }, db)
}

/** Lets the chat with a person stand above the others, also one that hasn't begun. */
export async function pinPerson(id: Id, top: 0 | 1, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const now = serverNow()
    if (!await getReplyBySender(ACTION.message, id, tx))
      await isReply({ type: 'chat', action: ACTION.message, sender: Number(id), receiver: tx.userId, extra: -1, content: '', messageId: -1, timestamp: now, age: 0 }, tx)
    await setTop(Number(id), 'chat', top, tx)
  })
}

/** The user has seen who mentioned them. */
export async function setReplySymbols({ type, id }: ChatKey, db = database()): Promise<void> {
  await db.run(`UPDATE Replys SET symbols = '[]' WHERE type = ? AND sender = ? AND symbols NOT IN ('', '[]')`, [type, id])
}

/** Marks chats as removed since a moment of the server's time; only a later message revives them. */
export async function setReplyRmove(where: Where<typeof ReplyTable>, timestamp: number, db = database()): Promise<void> {
  await update(ReplyTable, where, { remove: 1, timestamp }, db)
}

export async function editReply(where: Where<typeof ReplyTable>, changed: Changed<typeof ReplyTable>, db = database()): Promise<void> {
  await update(ReplyTable, where, changed, db)
}
