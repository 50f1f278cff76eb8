import type { MessageWithFile } from '@/data/types'
import { stableMessageKeyOf } from '@/data/messages/messageKey'

/** A part of a chat's history: messages that are rendered together, oldest first */
export interface MessageChunk {
  key: number
  rows: MessageWithFile[]
}

/** When the last part has this many messages, the next new message starts another part. */
const MAX_PART_SIZE = 60

type MessageOrderFields = Pick<MessageWithFile, 'timestamp' | 'id'>

export const isAfterMessage = (one: MessageOrderFields, other: MessageOrderFields): boolean =>
  one.timestamp > other.timestamp || (one.timestamp === other.timestamp && one.id > other.id)

let lastKey = 0
export const createMessageChunk = (rows: MessageWithFile[]): MessageChunk => ({ key: ++lastKey, rows })

const isNotEmpty = ({ rows }: MessageChunk) => rows.length > 0

/**
 * Changes the messages of the part that contains `row`. The other parts stay the same objects, so that they aren't
 * rendered again.
 */
function updatePart(parts: MessageChunk[], row: MessageWithFile, rows: (currentRows: MessageWithFile[]) => MessageWithFile[]): MessageChunk[] {
  const key = stableMessageKeyOf(row)
  return parts.map(part => part.rows.some(one => stableMessageKeyOf(one) === key) ? { key: part.key, rows: rows(part.rows) } : part)
}

/** Returns the parts with a new or changed message, sorted by time. */
export function insertMessage(parts: MessageChunk[], row: MessageWithFile): MessageChunk[] {
  const existing = parts.flatMap(({ rows }) => rows).find(one => stableMessageKeyOf(one) === stableMessageKeyOf(row))
  if (existing?.timestamp === row.timestamp)
    return updatePart(parts, row, rows => rows.map(one => one === existing ? row : one))

  const newest = parts.at(-1)
  if (!newest || (!existing && newest.rows.length >= MAX_PART_SIZE && isAfterMessage(row, newest.rows.at(-1)!)))
    return [...parts, createMessageChunk([row])]
  const others = existing ? updatePart(parts, row, rows => rows.filter(one => one !== existing)) : [...parts]
  const at = Math.max(0, others.findLastIndex(({ rows }) => rows.length > 0 && isAfterMessage(row, rows[0])))
  const { key, rows } = others[at]
  const from = rows.findIndex(one => isAfterMessage(one, row))
  others[at] = { key, rows: from < 0 ? [...rows, row] : [...rows.slice(0, from), row, ...rows.slice(from)] }
  return others.filter(isNotEmpty)
}

/** Returns the parts without the messages to remove, and without parts that become empty. */
export function removeMessagesFromChunks(parts: MessageChunk[], isRemoved: (row: MessageWithFile) => boolean): MessageChunk[] {
  return parts.map(part => part.rows.some(isRemoved) ? { ...part, rows: part.rows.filter(row => !isRemoved(row)) } : part).filter(isNotEmpty)
}
