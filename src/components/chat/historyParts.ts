import type { MessageWithFile } from '@/data/types'
import { messageKeyOf } from '@/data/messages/messageKey'

/** Messages that are rendered together, oldest first */
export interface HistoryPart {
  key: number
  rows: MessageWithFile[]
}

/** Maximum number of messages when adding new ones at the end */
const MAX_PART_SIZE = 60

type MessageOrderFields = Pick<MessageWithFile, 'timestamp' | 'id'>

export const isAfterMessage = (one: MessageOrderFields, other: MessageOrderFields): boolean =>
  one.timestamp > other.timestamp || (one.timestamp === other.timestamp && one.id > other.id)

let lastKey = 0
export const createHistoryPart = (rows: MessageWithFile[]): HistoryPart => ({ key: ++lastKey, rows })

const isNotEmpty = ({ rows }: HistoryPart) => rows.length > 0

/** Updates the part that contains the message. The other parts stay the same objects, so that Vue doesn't render them again. */
function updatePart(parts: HistoryPart[], row: MessageWithFile, rows: (known: MessageWithFile[]) => MessageWithFile[]): HistoryPart[] {
  const key = messageKeyOf(row)
  return parts.map(part => part.rows.some(one => messageKeyOf(one) === key) ? { key: part.key, rows: rows(part.rows) } : part)
}

/** Replaces a message if it's in the list; otherwise inserts it by its time. */
export function insertMessage(parts: HistoryPart[], row: MessageWithFile): HistoryPart[] {
  const existing = parts.flatMap(({ rows }) => rows).find(one => messageKeyOf(one) === messageKeyOf(row))
  if (existing?.timestamp === row.timestamp)
    return updatePart(parts, row, rows => rows.map(one => one === existing ? row : one))

  const newest = parts.at(-1)
  if (!newest || (!existing && newest.rows.length >= MAX_PART_SIZE && isAfterMessage(row, newest.rows.at(-1)!)))
    return [...parts, createHistoryPart([row])]
  const others = existing ? updatePart(parts, row, rows => rows.filter(one => one !== existing)) : [...parts]
  const at = Math.max(0, others.findLastIndex(({ rows }) => rows.length > 0 && isAfterMessage(row, rows[0])))
  const { key, rows } = others[at]
  const from = rows.findIndex(one => isAfterMessage(one, row))
  others[at] = { key, rows: from < 0 ? [...rows, row] : [...rows.slice(0, from), row, ...rows.slice(from)] }
  return others.filter(isNotEmpty)
}

/** Removes messages; parts that become empty are removed, too. */
export function removeMessagesFrom(parts: HistoryPart[], isRemoved: (row: MessageWithFile) => boolean): HistoryPart[] {
  return parts.map(part => part.rows.some(isRemoved) ? { ...part, rows: part.rows.filter(row => !isRemoved(row)) } : part).filter(isNotEmpty)
}
