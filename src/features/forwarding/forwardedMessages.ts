import type { ForwardedMessage } from './forward'
import type { MessageRow } from '@/data/types'
import { tryParseJson } from '@/common/json'
import { pickFieldsFromJson } from '@/common/schema'
import { isShownAsNotice, stripMessageHtml } from '@/data/content/messageKinds'
import { authorReferenceOfMessage, isLocalOnlyMessage } from '@/data/people/authors'
import { FORMAT } from '@/wire/formats'
import { isCallPacket } from '@/wire/packets'

const FILE_FORMATS = new Set<number>([FORMAT.picture, FORMAT.voice, FORMAT.video, FORMAT.file])

/** Whether a message can be forwarded: not red packets, calls, or files that were never uploaded. */
export function canForward(row: MessageRow): boolean {
  return !isShownAsNotice(row) && !isCallPacket(row) && row.format !== FORMAT.redPacket && !(FILE_FORMATS.has(row.format) && isLocalOnlyMessage(row))
}

/** Converts a stored message to the content that `forward` sends. */
export function convertForForwarding(row: MessageRow): ForwardedMessage {
  const { format } = row
  const extra = String(row.extra)
  if (format === FORMAT.text)
    return { format, content: stripMessageHtml(row), extra }
  if (format === FORMAT.link) {
    // In messages of official accounts, an article's URL is in `link` instead of `url`.
    const { title, url, link } = pickFieldsFromJson(row.content, { title: 'name', url: 'name', link: 'text' }) ?? {}
    return { format, content: JSON.stringify({ title, url: url || link }), extra }
  }
  return { format, content: row.content, extra }
}

/** One message of a forwarded chat record, without the user's private data, such as their own names for friends */
export type RecordedMessage = Pick<MessageRow, 'id' | 'action' | 'sender' | 'extra' | 'name' | 'format' | 'content' | 'timestamp'>

export interface ChatRecord {
  /** Title of the original chat */
  titleName: string
  list: RecordedMessage[]
}

/** Combines several messages into one, which displays them as a chat record. */
export function createChatRecord(rows: MessageRow[], titleName: string): ForwardedMessage {
  const list = rows.map((row, id): RecordedMessage => {
    const { action, name, format, timestamp } = row
    const { id: author } = authorReferenceOfMessage(row)
    return { id, action, sender: author, extra: author, name, format, content: convertForForwarding(row).content, timestamp }
  })
  return { format: FORMAT.record, content: JSON.stringify({ list, titleName } satisfies ChatRecord) }
}

const text = (value: unknown) => typeof value === 'string' ? value : ''
const number = (value: unknown) => Number(value) || 0

/** At most this many messages of a chat record are displayed; more would block the app. */
const MAX_RECORDED = 500

/**
 * Parses a chat record; returns undefined if it's invalid. Other people's apps may have written anything, so each field
 * is checked.
 */
export function parseChatRecord(content: string): ChatRecord | undefined {
  const record = tryParseJson<Record<string, unknown>>(content)
  if (!record || !text(record.titleName))
    return undefined
  const list = Array.isArray(record.list) ? record.list.slice(0, MAX_RECORDED) : []
  return {
    titleName: text(record.titleName),
    list: list.map(one => tryParseJson<Record<string, unknown>>(one) ?? {}).map((one, id) => ({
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
