import type { ChatReference, ConversationRow, ReplyRow } from '../types'
import type { LatestMessage } from './createChatRows'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { UpdateValues } from '@/db/queries'
import { markRaw } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { database } from '@/db/currentDatabase'
import { MessageTable, ReplyTable } from '@/db/messageTables'
import { remove, selectFirst, update } from '@/db/queries'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { updateChatLatestMessage } from '../messages/messages'
import { chatReferenceOfMessage, createChatReference } from './chatReference'
import { recountUnreadMessages, upsertChatsFromMessages } from './upsertChatsFromMessages'

const allColumns = [
  ...Object.keys(ReplyTable.columns),
  ...Object.keys(MessageTable.columns).map(name => name in ReplyTable.columns ? `Messages${name}` : name),
]

/** The columns that the chat list displays. Loading all columns would be slow with thousands of chats. */
const LIST_COLUMNS = [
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

export type ChatListRow = Pick<ConversationRow, typeof LIST_COLUMNS[number]>

/**
 * Columns read from the peer's own record, which is up to date. `Replys`, the table of chats, has a copy of them for
 * peers that are no longer stored.
 */
const PEER_COLUMNS: Record<string, string> = {
  name: `coalesce(nullif(Users.name, ''), nullif(Groups.name, ''), nullif(Officials.name, ''), Replys.name)`,
  alias: 'coalesce(Users.alias, Replys.alias)',
  notice: 'coalesce(Groups.notice, Replys.notice)',
  uid: 'coalesce(Groups.uid, Replys.uid)',
  state: 'coalesce(Groups.state, Replys.state)',
}

function columnSource(column: string): string {
  return column in ReplyTable.columns ? `Replys.${column}` : `Messages.${column.replace(/^Messages/, '')}`
}

const createChatQuery = (columns: readonly string[], sources = PEER_COLUMNS) => `SELECT ${columns.map(column => `${sources[column] ?? columnSource(column)} AS ${column}`).join(', ')} FROM Replys
  LEFT JOIN Messages ON Messages.messageId = Replys.messageId
  LEFT JOIN Users ON Replys.type = 'chat' AND Users.id = Replys.sender
  LEFT JOIN Groups ON Replys.type = 'group' AND Groups.id = Replys.sender
  LEFT JOIN Officials ON Replys.type = 'official' AND Officials.id = Replys.sender`

/** Tables that hold the name and settings of a chat and its peer */
export const PEER_TABLES = ['Replys', 'Users', 'Groups', 'Officials'] as const
export const CHAT_TABLES = [...PEER_TABLES, 'Messages'] as const

const SELECT_ONE = `${createChatQuery(allColumns)} WHERE Replys.type = ? AND Replys.sender = ?`
/**
 * The chat list shows only the beginning of texts. Other formats are JSON, which can't be parsed when cut off, so only
 * extremely long content is shortened.
 */
const LIST_SOURCES = { ...PEER_COLUMNS, content: 'substr(Messages.content, 1, iif(Messages.format = 0, 300, 20000))' }
const SELECT_LIST = `${createChatQuery(LIST_COLUMNS, LIST_SOURCES)} ORDER BY Replys.top DESC, Replys.updatetime DESC`

/** Returns all chats, also ended ones, in the order of the chat list: pinned ones first, then by the latest message. */
export const findAllChats = (db = database()): Promise<ChatListRow[]> => db.all(SELECT_LIST)

/** The number of chats that are loaded first: more than any screen shows */
const FIRST_SCREEN_ROWS = 20
/** While updates follow one another, chats below the first screen may be outdated for at most this long. */
const MAX_AGE_MS = 1000
let lastFullReadAt = 0

const isSameRow = (one: ChatListRow, other: ChatListRow | undefined) => !!other && LIST_COLUMNS.every(column => one[column] === other[column])

/**
 * Loads the chat list into the store, first the visible part, then the rest. Unchanged rows keep their objects, so that
 * Vue doesn't render them again.
 */
export async function updateReply(db = database(), hasNewerUpdate = () => false): Promise<void> {
  const user = useUser()
  const before = user.replyList as ChatListRow[]
  const previousRows = new Map(before.map(row => [row.id, row]))
  const reuseRow = (row: ChatListRow) => isSameRow(row, previousRows.get(row.id)) ? previousRows.get(row.id)! : row
  const show = (rows: ChatListRow[]) => {
    if (!db.closed)
      user.replyList = markRaw(rows)
  }

  const first = (await db.all<ChatListRow>(`${SELECT_LIST} LIMIT ${FIRST_SCREEN_ROWS}`)).map(reuseRow)
  if (first.length < FIRST_SCREEN_ROWS)
    return show(first)
  const ids = new Set(first.map(({ id }) => id))
  show([...first, ...before.filter(({ id }) => !ids.has(id))])
  if (hasNewerUpdate() && performance.now() - lastFullReadAt < MAX_AGE_MS)
    return
  show((await findAllChats(db)).map(reuseRow))
  lastFullReadAt = performance.now()
}

/** Returns the chat with a peer and its latest message, or undefined if the chat list lacks it. */
export async function GetCurrentReply(peer: Id, action: Id, db = database()): Promise<ConversationRow | undefined> {
  const { type, id } = createChatReference(peer, action)
  const [row] = await db.all<ConversationRow>(SELECT_ONE, [type, id])
  return row
}

export function getReplyBySender(action: Id, sender: Id, db = database()): Promise<ReplyRow | undefined> {
  return selectFirst(ReplyTable, { action: String(action), sender }, db)
}

/**
 * Updates the latest message, badge and mentions of a message's chat, or creates the chat. Not needed for received
 * messages, because `storeMessagesAndUpdateChats` does the same.
 */
export async function isReply(message: LatestMessage, db = database()): Promise<void> {
  await db.transaction(tx => upsertChatsFromMessages([message], tx))
}

/**
 * Shows the user's new message in the chat list. An ended chat is reactivated only once the server has accepted the
 * message.
 */
export async function updateChatWithOwnMessage(message: LatestMessage, db = database()): Promise<void> {
  if (!await updateChatLatestMessage(chatReferenceOfMessage(message, db.userId), db))
    await isReply(message, db)
}

export async function deleteReply(peer: Id, action: Id, db = database()): Promise<void> {
  const { type, id } = createChatReference(peer, action)
  await remove(ReplyTable, { type, sender: id }, db)
}

/** Recounts the unread messages of one chat. */
export async function setReplyBadge(peer: Id, action: Id, db = database()): Promise<void> {
  await recountUnreadMessages([createChatReference(peer, action)], db)
}

export async function setTop(sender: Id, type: string, top: 0 | 1, db = database()): Promise<void> {
  await update(ReplyTable, { sender, type }, { top }, db)
}

/** Pins or unpins the chat with a user, creating it if needed. */
export async function setPrivateChatPinned(id: Id, top: 0 | 1, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const now = serverNow()
    if (!await getReplyBySender(ACTION.message, id, tx))
      await isReply({ type: 'chat', action: ACTION.message, sender: Number(id), receiver: tx.userId, extra: -1, content: '', messageId: -1, timestamp: now, age: 0 }, tx)
    await setTop(Number(id), 'chat', top, tx)
  })
}

/** Removes the marks of members who have mentioned the user in a chat, once the user has seen them. */
export async function setReplySymbols({ type, id }: ChatReference, db = database()): Promise<void> {
  await db.run(`UPDATE Replys SET symbols = '[]' WHERE type = ? AND sender = ? AND symbols NOT IN ('', '[]')`, [type, id])
}

/**
 * Marks chats as ended, because the friendship or group membership ended at the given server time. Only later messages
 * reactivate them.
 */
export async function setReplyRmove(where: Where<typeof ReplyTable>, timestamp: number, db = database()): Promise<void> {
  await update(ReplyTable, where, { remove: 1, timestamp }, db)
}

export async function editReply(where: Where<typeof ReplyTable>, changed: UpdateValues<typeof ReplyTable>, db = database()): Promise<void> {
  await update(ReplyTable, where, changed, db)
}
