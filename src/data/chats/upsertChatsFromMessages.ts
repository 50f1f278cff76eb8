import type { ChatReference, ReplyRow } from '../types'
import type { LatestMessage, NewChat } from './createChatRows'
import type { Database, SqlValue, Statement } from '@/db/database'
import type { Action } from '@/wire/packets'
import { tryParseJson } from '@/common/json'
import { MemeberTable } from '@/db/contactTables'
import { ReplyTable } from '@/db/messageTables'
import { insert, select } from '@/db/queries'
import { useUser } from '@/store/user'
import { ACTION, createPacketMatcher, isCallPacket } from '@/wire/packets'
import { isOwnMessage } from '../people/authors'
import { chatReferenceOfMessage, formatChatKey, getOpenChat, isSameChat } from './chatReference'
import { replyBody } from './createChatRows'
import { COUNTS_AS_UNREAD } from './unread'

interface MentionMark {
  action: Action<'groupMessage'>
  /** The id of the member who mentioned the user */
  extra: number
  isClick: 0
  isT: 1
  sender: '3'
}

interface ChatUpdate extends NewChat {
  /** New unread messages from others; none if the chat is open */
  unseenMessages: LatestMessage[]
  /** Names by which others can mention the user in this chat */
  names: string[]
}

function isNewer(message: LatestMessage, than: { timestamp: number, messageId: number }): boolean {
  return message.timestamp > than.timestamp || (message.timestamp === than.timestamp && message.messageId > than.messageId)
}

const canMention = createPacketMatcher('groupMessage', 'robotMessage')

function groupByChat(messages: LatestMessage[], me: number): Map<string, ChatUpdate> {
  const openChat = getOpenChat()
  const name = useUser().user?.name
  const updates = new Map<string, ChatUpdate>()
  for (const message of messages) {
    const chat = chatReferenceOfMessage(message, me)
    const key = formatChatKey(chat)
    const entry = updates.get(key) ?? { chat, latest: message, unseenMessages: [], names: name ? [name] : [] }
    updates.set(key, entry)
    if (isNewer(message, entry.latest))
      entry.latest = message
    if (message.unread !== 0 && !isOwnMessage(message) && !isSameChat(openChat, chat))
      entry.unseenMessages.push(message)
  }
  return updates
}

/** Adds the user's nicknames to the `names` of groups in which somebody may have mentioned the user. */
async function addGroupNicknames(updates: ChatUpdate[], db: Database): Promise<void> {
  const groups = updates.filter(({ chat, unseenMessages }) => chat.type === 'group' && unseenMessages.some(({ content }) => content.includes('@')))
  if (!groups.length)
    return
  const members = await select(MemeberTable, { uid: db.userId, groupId: { in: groups.map(({ chat }) => chat.id) } }, db)
  for (const { chat, names } of groups)
    // Adds both columns, because some member lists from the server have the nickname in `name` instead of `alias`.
    names.push(...members.filter(({ groupId }) => groupId === chat.id).flatMap(({ name, alias }) => [name, alias]).filter(Boolean))
}

/** Returns the chat's `symbols` (JSON) with a mark for each member who has mentioned the user or everyone. */
function addMentionMarks({ unseenMessages, names }: ChatUpdate, symbols: string): string {
  const marks = tryParseJson<MentionMark[]>(symbols) ?? []
  for (const { action, content, extra } of unseenMessages) {
    const mentioned = canMention({ action })
      && (names.some(name => content.includes(`@${name}`)) || content.replaceAll(' ', '').includes('所有人'))
    if (mentioned && !marks.some(mark => Number(mark.extra) === extra))
      marks.push({ action: ACTION.groupMessage, extra, isClick: 0, isT: 1, sender: '3' })
  }
  return marks.length ? JSON.stringify(marks) : symbols
}

export const createBadgeStatement = (chats: ChatReference[], me: number): Statement => ({
  sql: `UPDATE Replys SET badge = (SELECT count(*) FROM Messages WHERE type = ? AND sender = ? AND ${COUNTS_AS_UNREAD}) WHERE type = ? AND sender = ?`,
  rows: chats.map(({ type, id }) => [type, id, me, type, id]),
})

export async function recountUnreadMessages(chats: ChatReference[], db: Database): Promise<void> {
  await db.batch([createBadgeStatement(chats, db.userId)])
}

async function loadExistingChats(updates: Map<string, ChatUpdate>, db: Database): Promise<Map<string, ReplyRow>> {
  const chats = [...updates.values()].map(({ chat }) => chat)
  const rows = await select(ReplyTable, { type: { in: chats.map(({ type }) => type) }, sender: { in: chats.map(({ id }) => id) } }, db)
  return new Map(rows.map((row): [string, ReplyRow] => [`${row.type} ${row.sender}`, row]).filter(([key]) => updates.has(key)))
}

function toUpdatedValues(row: ReplyRow, entry: ChatUpdate): SqlValue[] {
  const { latest } = entry
  const symbols = addMentionMarks(entry, row.symbols)
  const remove = latest.timestamp > row.timestamp ? 0 : row.remove
  return isNewer(latest, { timestamp: row.updatetime, messageId: row.messageId })
    ? [latest.messageId, latest.timestamp, remove, symbols, row.id]
    : [row.messageId, row.updatetime, remove, symbols, row.id]
}

/**
 * Updates the latest message, badge and mentions of the chats that new messages belong to, and creates missing chats. A
 * late message doesn't replace a newer one or reactivate a chat that ended after it.
 */
export async function upsertChatsFromMessages(messages: LatestMessage[], db: Database): Promise<void> {
  const updates = groupByChat(messages, db.userId)
  await addGroupNicknames([...updates.values()], db)
  const existing = await loadExistingChats(updates, db)
  const newChats = [...updates.values()].filter(({ chat }) => !existing.has(formatChatKey(chat)))
  const newRows = await replyBody(newChats, db)
  await insert(ReplyTable, newRows.map((row, index) => ({ ...row, symbols: addMentionMarks(newChats[index], '') })), db)
  await db.batch([{
    sql: 'UPDATE Replys SET messageId = ?, updatetime = ?, remove = ?, symbols = ? WHERE id = ?',
    rows: [...existing].map(([key, row]) => toUpdatedValues(row, updates.get(key)!)),
  }])
  // A chat created only by call records gets no unread badge.
  const updatesWithUnread = [...updates.values()].filter(({ chat, unseenMessages }) => unseenMessages.some(message => existing.has(formatChatKey(chat)) || !isCallPacket(message)))
  await recountUnreadMessages(updatesWithUnread.map(({ chat }) => chat), db)
}
