import type { MessageWithFile } from '@/data/types'
import { stableMessageKeyOf } from '@/data/messages/messageKey'

/** A part of a chat's history: messages that are rendered together, oldest first */
export interface MessageChunk {
  key: number
  rows: MessageWithFile[]
}

/** When the last chunk has this many messages, the next new message starts another chunk. */
const MAX_CHUNK_SIZE = 60

type MessageOrderFields = Pick<MessageWithFile, 'timestamp' | 'id'>

export const isAfterMessage = (one: MessageOrderFields, other: MessageOrderFields): boolean =>
  one.timestamp > other.timestamp || (one.timestamp === other.timestamp && one.id > other.id)

let lastKey = 0
export const createMessageChunk = (rows: MessageWithFile[]): MessageChunk => ({ key: ++lastKey, rows })

const isNotEmpty = ({ rows }: MessageChunk) => rows.length > 0

/**
 * Changes the messages of the chunk that contains `row`. The other chunks stay the same objects, so that they aren't
 * rendered again.
 */
function updateChunk(chunks: MessageChunk[], row: MessageWithFile, rows: (currentRows: MessageWithFile[]) => MessageWithFile[]): MessageChunk[] {
  const key = stableMessageKeyOf(row)
  return chunks.map(chunk => chunk.rows.some(one => stableMessageKeyOf(one) === key) ? { key: chunk.key, rows: rows(chunk.rows) } : chunk)
}

/** Returns the chunks with a new or changed message, sorted by time. */
export function insertMessage(chunks: MessageChunk[], row: MessageWithFile): MessageChunk[] {
  const existing = chunks.flatMap(({ rows }) => rows).find(one => stableMessageKeyOf(one) === stableMessageKeyOf(row))
  if (existing?.timestamp === row.timestamp)
    return updateChunk(chunks, row, rows => rows.map(one => one === existing ? row : one))

  const newest = chunks.at(-1)
  if (!newest || (!existing && newest.rows.length >= MAX_CHUNK_SIZE && isAfterMessage(row, newest.rows.at(-1)!)))
    return [...chunks, createMessageChunk([row])]
  const others = existing ? updateChunk(chunks, row, rows => rows.filter(one => one !== existing)) : [...chunks]
  const at = Math.max(0, others.findLastIndex(({ rows }) => rows.length > 0 && isAfterMessage(row, rows[0])))
  const { key, rows } = others[at]
  const from = rows.findIndex(one => isAfterMessage(one, row))
  others[at] = { key, rows: from < 0 ? [...rows, row] : [...rows.slice(0, from), row, ...rows.slice(from)] }
  return others.filter(isNotEmpty)
}

/** Returns the chunks without the messages to remove, and without chunks that become empty. */
export function removeMessagesFromChunks(chunks: MessageChunk[], isRemoved: (row: MessageWithFile) => boolean): MessageChunk[] {
  return chunks.map(chunk => chunk.rows.some(isRemoved) ? { ...chunk, rows: chunk.rows.filter(row => !isRemoved(row)) } : chunk).filter(isNotEmpty)
}
