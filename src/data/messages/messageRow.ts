import type { ChatKind, MessageRow, MessageWithFile, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { MessageTitle, SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { plausibleTimeOrNow } from '@/common/time/serverTime'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { OfficialTable, UserTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { select } from '@/db/queries'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { chatReferenceOfMessage, chatType, isSameChat } from '../chats/chatReference'
import { parseMessageTitleJson } from '../content/messageTitle'
import { createLocalMessageId } from './messageId'
import { SELECT_MESSAGE_WITH_FILE } from './messageWithFile'

/** 1 if the message was written on this device, 0 if it was received */
export type Outgoing = 0 | 1

interface Draft {
  packet: SocketPacket
  type: ChatKind
  title: MessageTitle
}

interface AuthorNames {
  name: string
  alias: string
}

const NOTICE_AUTHORS: Partial<Record<ChatKind, string>> = { system: '系统', service: '服务', interaction: '互动' }

/** Gives messages that the user sent from another device the same fields as those sent from this one. */
function normaliseOwnMessage(packet: SocketPacket, me: number): SocketPacket {
  if (packet.action === ACTION.ownMessage)
    return { ...packet, action: ACTION.message, receiver: packet.extra!, extra: packet.sender, loading: 0 }
  if (packet.action === ACTION.ownGroupMessage)
    return { ...packet, action: ACTION.groupMessage, receiver: packet.sender, extra: me, loading: 0 }
  return packet
}

function createDraft(packet: SocketPacket): Draft {
  return { packet, type: chatType(packet), title: parseMessageTitleJson(packet.title) }
}

async function readAuthors(drafts: Draft[], outgoing: Outgoing, db: Database): Promise<(draft: Draft) => AuthorNames> {
  const me = { name: useUser().user?.name ?? '', alias: '' }
  const senders = (type: ChatKind) => ({ id: { in: [...new Set(drafts.filter(one => one.type === type).map(({ packet }) => packet.sender))] } })
  const [users, officials] = await Promise.all([select(UserTable, senders('chat'), db), select(OfficialTable, senders('official'), db)])
  const people = new Map(users.map(({ id, name, alias }) => [id, { name, alias }]))
  const accounts = new Map(officials.map(({ id, name }) => [id, { name, alias: '' }]))

  return ({ type, packet, title }) => {
    const sender = Number(packet.sender)
    if (type === 'group') {
      const name = outgoing ? me.name : title.name ?? ''
      return { name, alias: name }
    }
    if (type in NOTICE_AUTHORS)
      return { name: NOTICE_AUTHORS[type]!, alias: '' }
    // In chats with official accounts, the user's own messages have the user's id in `extra`. `sender` proves nothing
    // there: an official account may have the same id as the user.
    if (type === 'official' ? sameId(packet.extra, db.userId) : sender === db.userId)
      return me
    return (type === 'official' ? accounts : people).get(sender) ?? { name: '', alias: '' }
  }
}

async function readQuoted(drafts: Draft[], db: Database): Promise<Map<number, MessageWithFile>> {
  const ids = drafts.flatMap(({ type, title }) => title.qt && (type === 'chat' || type === 'group') ? [Number(title.qt)] : [])
  const rows = ids.length ? await db.all<MessageWithFile>(`${SELECT_MESSAGE_WITH_FILE} WHERE messageId ${IN_LIST}`, [toJsonList(ids)]) : []
  return new Map(rows.map(row => [row.messageId, row]))
}

/** Serialises a quoted message without the quote in it, because nested quotes would grow with every reply. */
export const serializeQuote = (row: object) => JSON.stringify({ ...row, quote: '' })

const numberOr = (value: Id | null | undefined, fallback: number): number =>
  value === '' || value === null || value === undefined || Number.isNaN(Number(value)) ? fallback : Number(value)

function toRow({ packet, type, title }: Draft, { name, alias }: AuthorNames): NewMessage {
  const timestamp = plausibleTimeOrNow(packet.timestamp || packet.createTime)
  return {
    messageId: numberOr(packet.id, 0) || createLocalMessageId(),
    isLocal: packet.isLocal ?? 0,
    uuid: packet.uuid ?? '',
    appendixId: packet.appendixId ?? -1,
    type,
    action: packet.action,
    callTime: packet.callTime ?? '',
    name,
    alias,
    quote: '',
    format: numberOr(packet.format, 0),
    sender: Number(packet.sender),
    receiver: Number(packet.receiver),
    extra: numberOr(packet.extra, -1),
    title: packet.title ?? '',
    content: String(packet.content ?? ''),
    unread: packet.unread ?? 1,
    readCount: 0,
    age: packet.age ?? title.age ?? 0,
    ageBegineTime: 0,
    loading: packet.loading ?? 1,
    fail: packet.fail ?? 0,
    timestamp,
    createtime: timestamp,
  }
}

/** Creates the rows of messages from their packets, without saving them. Loads all authors and quotes together. */
export async function createMessageRows(packets: SocketPacket[], outgoing: Outgoing = 0, db = database()): Promise<NewMessage[]> {
  const drafts = packets.map(packet => createDraft(normaliseOwnMessage(packet, db.userId)))
  const [authorOf, quoted] = await Promise.all([readAuthors(drafts, outgoing, db), readQuoted(drafts, db)])
  const newRows = new Map<number, NewMessage>()
  return drafts.map((draft) => {
    const row = toRow(draft, authorOf(draft))
    const quote = draft.title.qt && (quoted.get(Number(draft.title.qt)) ?? newRows.get(Number(draft.title.qt)))
    if (quote && isSameChat(chatReferenceOfMessage(quote, db.userId), chatReferenceOfMessage(row, db.userId)))
      row.quote = serializeQuote(quote)
    newRows.set(row.messageId, row)
    return row
  })
}

/** Creates the row of a message that the user is sending. Needs no query, so the chat can show it at once. */
export function createOwnMessageRow(packet: SocketPacket, quoted?: MessageRow): NewMessage {
  const draft = createDraft(packet)
  const name = useUser().user?.name ?? ''
  const row = toRow(draft, { name, alias: draft.type === 'group' ? name : '' })
  return quoted ? { ...row, quote: serializeQuote(quoted) } : row
}

/** Creates a row to show a received message before it is stored, without its quote and the author's saved name. */
export function createTemporaryReceivedRow(packet: SocketPacket): NewMessage {
  const draft = createDraft(packet)
  const name = draft.title.name ?? ''
  return toRow(draft, { name, alias: draft.type === 'group' ? name : '' })
}

/**
 * Completes a message that isn't in the database, such as a favourite or one of a chat record, to a row that can be
 * displayed like a stored one.
 */
export const createMessageRowWithDefaults = (message: Pick<MessageRow, 'id' | 'action' | 'sender' | 'extra' | 'name' | 'format' | 'content' | 'timestamp'>): MessageRow => ({
  messageId: message.id,
  isLocal: 0,
  uuid: '',
  appendixId: -1,
  type: chatType(message),
  callTime: '',
  alias: '',
  quote: '',
  receiver: 0,
  title: '',
  unread: 0,
  readCount: 0,
  age: 0,
  ageBegineTime: 0,
  loading: 0,
  fail: 0,
  createtime: message.timestamp,
  updatetime: -1,
  backMsg: '',
  backFormat: -1,
  ...message,
})

/** Creates the row of a single message from its packet, without saving it. */
export async function assembleMessage(packet: SocketPacket, outgoing: Outgoing = 0, db = database()): Promise<NewMessage> {
  const [row] = await createMessageRows([packet], outgoing, db)
  return row
}

export async function getMessageNameAlias(packet: SocketPacket, outgoing: Outgoing = 0, db = database()): Promise<AuthorNames & { titleObj: MessageTitle }> {
  const draft = createDraft(packet)
  const authorOf = await readAuthors([draft], outgoing, db)
  return { ...authorOf(draft), titleObj: draft.title }
}
