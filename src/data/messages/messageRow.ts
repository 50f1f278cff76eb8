import type { ChatKind, MessageRow, MessageWithFile, NewMessage } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/engine'
import type { MessageTitle, SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { timeOf } from '@/common/time/serverTime'
import { IN_LIST, list } from '@/db/conditions'
import { OfficialTable, UserTable } from '@/db/contactTables'
import { select } from '@/db/records'
import { database } from '@/db/session'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { chatOf, chatType, sameChat } from '../chats/chatKind'
import { readTitle } from '../content/messageTitle'
import { nextMessageId } from './messageId'
import { MESSAGE_WITH_FILE } from './messageWithFile'

/** 1 for what the user writes on this device */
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

/** What the user wrote on another device reads as if it had been written here. */
function asWrittenHere(packet: SocketPacket, me: number): SocketPacket {
  if (packet.action === ACTION.ownMessage)
    return { ...packet, action: ACTION.message, receiver: packet.extra!, extra: packet.sender, loading: 0 }
  if (packet.action === ACTION.ownGroupMessage)
    return { ...packet, action: ACTION.groupMessage, receiver: packet.sender, extra: me, loading: 0 }
  return packet
}

function draft(packet: SocketPacket): Draft {
  return { packet, type: chatType(packet), title: readTitle(packet.title) }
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
    // An official account may have the user's own number.
    if (type === 'official' ? sameId(packet.extra, db.userId) : sender === db.userId)
      return me
    return (type === 'official' ? accounts : people).get(sender) ?? { name: '', alias: '' }
  }
}

async function readQuoted(drafts: Draft[], db: Database): Promise<Map<number, MessageWithFile>> {
  const ids = drafts.flatMap(({ type, title }) => title.qt && (type === 'chat' || type === 'group') ? [Number(title.qt)] : [])
  const rows = ids.length ? await db.all<MessageWithFile>(`${MESSAGE_WITH_FILE} WHERE messageId ${IN_LIST}`, [list(ids)]) : []
  return new Map(rows.map(row => [row.messageId, row]))
}

/** A quote of a quote would grow with every answer. */
export const quoteOf = (row: object) => JSON.stringify({ ...row, quote: '' })

const numberOr = (value: Id | null | undefined, missing: number): number =>
  value === '' || value === null || value === undefined || Number.isNaN(Number(value)) ? missing : Number(value)

function toRow({ packet, type, title }: Draft, { name, alias }: Author): NewMessage {
  const timestamp = timeOf(packet.timestamp || packet.createTime)
  return {
    messageId: numberOr(packet.id, 0) || nextMessageId(),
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

/** Rows for packets of any chats, in their order; the database is asked once for all of them. */
export async function buildMessages(packets: SocketPacket[], outgoing: Outgoing = 0, db = database()): Promise<NewMessage[]> {
  const drafts = packets.map(packet => draft(asWrittenHere(packet, db.userId)))
  const [authorOf, quoted] = await Promise.all([readAuthors(drafts, outgoing, db), readQuoted(drafts, db)])
  const built = new Map<number, NewMessage>()
  return drafts.map((one) => {
    const row = toRow(one, authorOf(one))
    const quote = one.title.qt && (quoted.get(Number(one.title.qt)) ?? built.get(Number(one.title.qt)))
    if (quote && sameChat(chatOf(quote, db.userId), chatOf(row, db.userId)))
      row.quote = quoteOf(quote)
    built.set(row.messageId, row)
    return row
  })
}

/** What the user writes here: nothing about it has to be looked up. */
export function ownMessage(packet: SocketPacket, quoted?: MessageRow): NewMessage {
  const one = draft(packet)
  const name = useUser().user?.name ?? ''
  const row = toRow(one, { name, alias: one.type === 'group' ? name : '' })
  return quoted ? { ...row, quote: quoteOf(quoted) } : row
}

/** What a message that has just come shows of itself, before the store is asked about its author or what it answers to */
export function glance(packet: SocketPacket): NewMessage {
  const one = draft(packet)
  const name = one.title.name ?? ''
  return toRow(one, { name, alias: one.type === 'group' ? name : '' })
}

/** The row of one packet; it isn't stored yet. */
export async function assembleMessage(packet: SocketPacket, outgoing: Outgoing = 0, db = database()): Promise<NewMessage> {
  const [row] = await buildMessages([packet], outgoing, db)
  return row
}

export async function getMessageNameAlias(packet: SocketPacket, outgoing: Outgoing = 0, db = database()): Promise<Author & { titleObj: MessageTitle }> {
  const one = draft(packet)
  const authorOf = await readAuthors([one], outgoing, db)
  return { ...authorOf(one), titleObj: one.title }
}
