import type { ChatKind, MessageRow, MessageWithFile, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { MessageTitle, SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { messageTimeOf } from '@/common/time/serverTime'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { OfficialTable, UserTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { select } from '@/db/queries'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { chatOf, chatType, isSameChat } from '../chats/chatKind'
import { parseMessageTitle } from '../content/messageTitle'
import { createLocalMessageId } from './messageId'
import { SELECT_MESSAGE_WITH_FILE } from './messageWithFile'

/** 1 for messages written on this device */
export type Outgoing = 0 | 1

interface Draft {
  packet: SocketPacket
  type: ChatKind
  title: MessageTitle
}

interface Author {
  name: string
  alias: string
}

const NOTICE_AUTHORS: Partial<Record<ChatKind, string>> = { system: '系统', service: '服务', interaction: '互动' }

/** Converts messages that the user sent from another device to the form of those sent here. */
function normaliseOwnMessage(packet: SocketPacket, me: number): SocketPacket {
  if (packet.action === ACTION.ownMessage)
    return { ...packet, action: ACTION.message, receiver: packet.extra!, extra: packet.sender, loading: 0 }
  if (packet.action === ACTION.ownGroupMessage)
    return { ...packet, action: ACTION.groupMessage, receiver: packet.sender, extra: me, loading: 0 }
  return packet
}

function createDraft(packet: SocketPacket): Draft {
  return { packet, type: chatType(packet), title: parseMessageTitle(packet.title) }
}

async function readAuthors(drafts: Draft[], outgoing: Outgoing, db: Database): Promise<(draft: Draft) => Author> {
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
    // An official account may have the same id as the user.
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

/** Removes the inner quote, because nested quotes would grow with every reply. */
export const serializeQuote = (row: object) => JSON.stringify({ ...row, quote: '' })

const numberOr = (value: Id | null | undefined, missing: number): number =>
  value === '' || value === null || value === undefined || Number.isNaN(Number(value)) ? missing : Number(value)

function toRow({ packet, type, title }: Draft, { name, alias }: Author): NewMessage {
  const timestamp = messageTimeOf(packet.timestamp || packet.createTime)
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

/** Creates rows for packets of several chats, with one query for all authors and quotes. */
export async function createMessageRows(packets: SocketPacket[], outgoing: Outgoing = 0, db = database()): Promise<NewMessage[]> {
  const drafts = packets.map(packet => createDraft(normaliseOwnMessage(packet, db.userId)))
  const [authorOf, quoted] = await Promise.all([readAuthors(drafts, outgoing, db), readQuoted(drafts, db)])
  const built = new Map<number, NewMessage>()
  return drafts.map((one) => {
    const row = toRow(one, authorOf(one))
    const quote = one.title.qt && (quoted.get(Number(one.title.qt)) ?? built.get(Number(one.title.qt)))
    if (quote && isSameChat(chatOf(quote, db.userId), chatOf(row, db.userId)))
      row.quote = serializeQuote(quote)
    built.set(row.messageId, row)
    return row
  })
}

/** Creates the row of a message that the user writes here, without any query. */
export function createOwnMessage(packet: SocketPacket, quoted?: MessageRow): NewMessage {
  const one = createDraft(packet)
  const name = useUser().user?.name ?? ''
  const row = toRow(one, { name, alias: one.type === 'group' ? name : '' })
  return quoted ? { ...row, quote: serializeQuote(quoted) } : row
}

/** Creates a provisional row for a new message, shown before its author and quote are loaded. */
export function createProvisionalMessage(packet: SocketPacket): NewMessage {
  const one = createDraft(packet)
  const name = one.title.name ?? ''
  return toRow(one, { name, alias: one.type === 'group' ? name : '' })
}

/** Creates the row for one packet, without saving it. */
export async function assembleMessage(packet: SocketPacket, outgoing: Outgoing = 0, db = database()): Promise<NewMessage> {
  const [row] = await createMessageRows([packet], outgoing, db)
  return row
}

export async function getMessageNameAlias(packet: SocketPacket, outgoing: Outgoing = 0, db = database()): Promise<Author & { titleObj: MessageTitle }> {
  const one = createDraft(packet)
  const authorOf = await readAuthors([one], outgoing, db)
  return { ...authorOf(one), titleObj: one.title }
}
