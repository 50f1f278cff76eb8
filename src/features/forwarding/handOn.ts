import type { Forwarded } from './forward'
import type { MessageRow } from '@/data/types'
import { readJson } from '@/common/json'
import { readFields } from '@/common/read'
import { chatType } from '@/data/chats/chatKind'
import { isSaid, wordsOf } from '@/data/content/messageLines'
import { authorOf, isHereOnly } from '@/data/people/authors'
import { FORMAT } from '@/wire/formats'
import { isOfCall } from '@/wire/packets'

const OF_FILES = new Set<number>([FORMAT.picture, FORMAT.voice, FORMAT.video, FORMAT.file])

/** A red packet is for those who got it, a call is over, and a file that hasn't left this device is nowhere else. */
export function canHandOn(row: MessageRow): boolean {
  return isSaid(row) && !isOfCall(row) && row.format !== FORMAT.redPacket && !(OF_FILES.has(row.format) && isHereOnly(row))
}

/** A message as it goes on to others */
export function handOn(row: MessageRow): Forwarded {
  const { format } = row
  const extra = String(row.extra)
  if (format === FORMAT.text)
    return { format, content: wordsOf(row), extra }
  if (format === FORMAT.link) {
    // Official accounts name the address of an article in their own way.
    const { title, url, link } = readFields(row.content, { title: 'name', url: 'name', link: 'text' }) ?? {}
    return { format, content: JSON.stringify({ title, url: url || link }), extra }
  }
  return { format, content: row.content, extra }
}

/** A message of a record: what a reader needs, and nothing that was the user's own */
export type RecordedMessage = Pick<MessageRow, 'id' | 'action' | 'sender' | 'extra' | 'name' | 'format' | 'content' | 'timestamp'>

export interface ChatRecord {
  /** Whose chat it was */
  titleName: string
  list: RecordedMessage[]
}

/** Messages handed on as one */
export function recordOf(rows: MessageRow[], titleName: string): Forwarded {
  const list = rows.map((row, id): RecordedMessage => {
    const { action, name, format, timestamp } = row
    const { id: author } = authorOf(row)
    return { id, action, sender: author, extra: author, name, format, content: handOn(row).content, timestamp }
  })
  return { format: FORMAT.record, content: JSON.stringify({ list, titleName } satisfies ChatRecord) }
}

const text = (value: unknown) => typeof value === 'string' ? value : ''
const number = (value: unknown) => Number(value) || 0

/** Nobody hands on so many; a page of them would hold the app up. */
const MOST_RECORDED = 500

/** Others may have written anything there. */
export function readRecord(content: string): ChatRecord | undefined {
  const record = readJson<Record<string, unknown>>(content)
  if (!record || !text(record.titleName))
    return undefined
  const list = Array.isArray(record.list) ? record.list.slice(0, MOST_RECORDED) : []
  return {
    titleName: text(record.titleName),
    list: list.map(one => readJson<Record<string, unknown>>(one) ?? {}).map((one, id) => ({
      id,
      action: String(number(one.action)),
      sender: number(one.sender),
      extra: number(one.extra),
      name: text(one.name),
      format: number(one.format),
      content: text(one.content),
      timestamp: number(one.timestamp),
    })),
  }
}

/** A recorded message as any other is drawn */
export const asRow = (message: RecordedMessage): MessageRow => ({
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
