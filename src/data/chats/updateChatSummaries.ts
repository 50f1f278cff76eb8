import type { ChatKey, ReplyRow } from '../types'
import type { LatestMessage, NewChat } from './createChatRows'
import type { Database, SqlValue, Statement } from '@/db/database'
import type { Action } from '@/wire/packets'
import { readJson } from '@/common/json'
import { MemeberTable } from '@/db/contactTables'
import { ReplyTable } from '@/db/messageTables'
import { insert, select } from '@/db/queries'
import { useUser } from '@/store/user'
import { ACTION, belongsToCall, createPacketMatcher } from '@/wire/packets'
import { isOwn } from '../people/authors'
import { chatOf, getOpenChat, isSameChat } from './chatKind'
import { replyBody } from './createChatRows'
import { UNREAD } from './unread'

interface MentionMark {
  action: Action<'groupMessage'>
  /** The member who mentioned the user */
  extra: number
  isClick: 0
  isT: 1
  sender: '3'
}

interface ChatUpdate extends NewChat {
  /** New messages from others, while the chat wasn't open */
  unseenMessages: LatestMessage[]
  /** The user's names in this chat */
  names: string[]
}

const keyOf = (chat: ChatKey) => `${chat.type} ${chat.id}`

function isNewer(message: LatestMessage, than: { timestamp: number, messageId: number }): boolean {
  return message.timestamp > than.timestamp || (message.timestamp === than.timestamp && message.messageId > than.messageId)
}

const canMention = createPacketMatcher('groupMessage', 'robotMessage')

function groupByChat(messages: LatestMessage[], me: number): Map<string, ChatUpdate> {
  const open = getOpenChat()
  const name = useUser().user?.name
  const updates = new Map<string, ChatUpdate>()
  for (const message of messages) {
    const chat = chatOf(message, me)
    const key = keyOf(chat)
    const entry = updates.get(key) ?? { chat, latest: message, unseenMessages: [], names: name ? [name] : [] }
    updates.set(key, entry)
    if (isNewer(message, entry.latest))
      entry.latest = message
    if (message.unread !== 0 && !isOwn(message) && !isSameChat(open, chat))
      entry.unseenMessages.push(message)
  }
  return updates
}

/** Adds the user's nicknames in groups with possible mentions. */
async function readGroupNames(touched: ChatUpdate[], db: Database): Promise<void> {
  const groups = touched.filter(({ chat, unseenMessages }) => chat.type === 'group' && unseenMessages.some(({ content }) => content.includes('@')))
  if (!groups.length)
    return
  const members = await select(MemeberTable, { uid: db.userId, groupId: { in: groups.map(({ chat }) => chat.id) } }, db)
  for (const { chat, names } of groups)
    // Some member lists contain the nickname as the name.
    names.push(...members.filter(({ groupId }) => groupId === chat.id).flatMap(({ name, alias }) => [name, alias]).filter(Boolean))
}

/** Adds a mark for each member who has mentioned the user or everyone. */
function updateMentions({ unseenMessages, names }: ChatUpdate, symbols: string): string {
  const marks = readJson<MentionMark[]>(symbols) ?? []
  for (const { action, content, extra } of unseenMessages) {
    const mentioned = canMention({ action })
      && (names.some(name => content.includes(`@${name}`)) || content.replaceAll(' ', '').includes('所有人'))
    if (mentioned && !marks.some(mark => Number(mark.extra) === extra))
      marks.push({ action: ACTION.groupMessage, extra, isClick: 0, isT: 1, sender: '3' })
  }
  return marks.length ? JSON.stringify(marks) : symbols
}

export const createBadgeStatement = (chats: ChatKey[], me: number): Statement => ({
  sql: `UPDATE Replys SET badge = (SELECT count(*) FROM Messages WHERE type = ? AND sender = ? AND ${UNREAD}) WHERE type = ? AND sender = ?`,
  rows: chats.map(({ type, id }) => [type, id, me, type, id]),
})

export async function updateBadges(chats: ChatKey[], db: Database): Promise<void> {
  await db.batch([createBadgeStatement(chats, db.userId)])
}

async function loadExistingChats(touched: Map<string, ChatUpdate>, db: Database): Promise<Map<string, ReplyRow>> {
  const chats = [...touched.values()].map(({ chat }) => chat)
  const rows = await select(ReplyTable, { type: { in: chats.map(({ type }) => type) }, sender: { in: chats.map(({ id }) => id) } }, db)
  return new Map(rows.map((row): [string, ReplyRow] => [`${row.type} ${row.sender}`, row]).filter(([key]) => touched.has(key)))
}

function toUpdatedValues(row: ReplyRow, entry: ChatUpdate): SqlValue[] {
  const { latest } = entry
  const symbols = updateMentions(entry, row.symbols)
  const remove = latest.timestamp > row.timestamp ? 0 : row.remove
  return isNewer(latest, { timestamp: row.updatetime, messageId: row.messageId })
    ? [latest.messageId, latest.timestamp, remove, symbols, row.id]
    : [row.messageId, row.updatetime, remove, symbols, row.id]
}

/**
 * Updates the latest message, badge and mentions of the chats of new messages. An older message doesn't replace the
 * latest one or reactivate an ended chat.
 */
export async function updateChatSummaries(messages: LatestMessage[], db: Database): Promise<void> {
  const updates = groupByChat(messages, db.userId)
  await readGroupNames([...updates.values()], db)
  const existing = await loadExistingChats(updates, db)
  const newChats = [...updates.values()].filter(({ chat }) => !existing.has(keyOf(chat)))
  const newRows = await replyBody(newChats, db)
  await insert(ReplyTable, newRows.map((row, index) => ({ ...row, symbols: updateMentions(newChats[index], '') })), db)
  await db.batch([{
    sql: 'UPDATE Replys SET messageId = ?, updatetime = ?, remove = ?, symbols = ? WHERE id = ?',
    rows: [...existing].map(([key, row]) => toUpdatedValues(row, updates.get(key)!)),
  }])
  // A chat created only by call records gets no unread badge.
  const counted = [...updates.values()].filter(({ chat, unseenMessages }) => unseenMessages.some(message => existing.has(keyOf(chat)) || !belongsToCall(message)))
  await updateBadges(counted.map(({ chat }) => chat), db)
}
