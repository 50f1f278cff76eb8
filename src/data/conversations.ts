import type { LatestMessage } from './replyRow'
import type { ConversationRow, ReplyRow } from './types'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { Changed } from '@/db/records'
import { markRaw } from 'vue'
import { MessageTable, ReplyTable } from '@/db/messageTables'
import { remove, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'
import { useUser } from '@/store/user'
import { handleTabBarBadge } from './badges'
import { chatKey } from './chatKind'
import { shareRuns } from './shareRuns'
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
] as const

export type ListedChat = Pick<ConversationRow, typeof LISTED[number]>

function conversations(columns: readonly string[]): string {
  const sources = columns.map(name => name in ReplyTable.columns ? `Replys.${name}` : `Messages.${name.replace(/^Messages/, '')} AS ${name}`)
  return `SELECT ${sources.join(', ')} FROM Replys LEFT JOIN Messages ON Messages.messageId = Replys.messageId`
}

const LIST = `${conversations(LISTED)} ORDER BY Replys.top DESC, Replys.updatetime DESC`
const ONE = `${conversations(allColumns)} WHERE Replys.type = ? AND Replys.sender = ?`

/** More than any screen shows */
const FIRST_SCREEN = 20

/** Reads the conversation list into the store and counts the badges of the chat tab. */
export const updateReply = shareRuns(async () => {
  const db = database()
  const user = useUser()
  const show = (rows: ListedChat[]) => {
    if (!db.closed)
      user.replyList = markRaw(rows)
  }
  // Whoever opens the app sees the first chats before thousands have been read.
  if (!user.replyList.length)
    show(await db.all<ListedChat>(`${LIST} LIMIT ${FIRST_SCREEN}`))
  const [, rows] = await Promise.all([handleTabBarBadge(), db.all<ListedChat>(LIST)])
  show(rows)
})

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
  await updateReply()
}

export async function deleteReply(peer: Id, action: Id, db = database()): Promise<void> {
  const { type, id } = chatKey(peer, action)
  await remove(ReplyTable, { type, sender: id }, db)
}

/** Counts the unread messages of one chat again, and those of the tab. */
export async function setReplyBadge(peer: Id, action: Id, db = database()): Promise<void> {
  await countBadges([chatKey(peer, action)], db)
  await handleTabBarBadge()
}

export async function setTop(sender: Id, type: string, top: 0 | 1, db = database()): Promise<void> {
  await update(ReplyTable, { sender, type }, { top }, db)
}

/** The user has seen who mentioned them. */
export async function setReplySymbols(id: number, db = database()): Promise<void> {
  await update(ReplyTable, { id }, { symbols: '[]' }, db)
}

/** Marks chats as removed since a moment of the server's time; only a later message revives them. */
export async function setReplyRmove(where: Where<typeof ReplyTable>, timestamp: number, db = database()): Promise<void> {
  await update(ReplyTable, where, { remove: 1, timestamp }, db)
}

export async function editReply(where: Where<typeof ReplyTable>, changed: Changed<typeof ReplyTable>, db = database()): Promise<void> {
  await update(ReplyTable, where, changed, db)
}
