import type { MessageWithFile } from '@/data/types'
import { keyOf } from '@/data/messages/messageKey'

/** Messages that are drawn together or not at all, oldest first */
export interface HistoryPart {
  key: number
  rows: MessageWithFile[]
}

/** A part that holds so many leaves the next message to a new one. */
const FULL = 60

type Place = Pick<MessageWithFile, 'timestamp' | 'id'>

export const isAfter = (one: Place, other: Place): boolean =>
  one.timestamp > other.timestamp || (one.timestamp === other.timestamp && one.id > other.id)

let keys = 0
export const newPart = (rows: MessageWithFile[]): HistoryPart => ({ key: ++keys, rows })

const isFilled = ({ rows }: HistoryPart) => rows.length > 0

/** Parts that don't hold the message stay the same objects: nothing of them is drawn again. */
function change(parts: HistoryPart[], row: MessageWithFile, rows: (known: MessageWithFile[]) => MessageWithFile[]): HistoryPart[] {
  const key = keyOf(row)
  return parts.map(part => part.rows.some(one => keyOf(one) === key) ? { key: part.key, rows: rows(part.rows) } : part)
}

/** Puts a message in place of what it was, or where its time wants it. */
export function putIn(parts: HistoryPart[], row: MessageWithFile): HistoryPart[] {
  const known = parts.flatMap(({ rows }) => rows).find(one => keyOf(one) === keyOf(row))
  if (known?.timestamp === row.timestamp)
    return change(parts, row, rows => rows.map(one => one === known ? row : one))

  const newest = parts.at(-1)
  if (!newest || (!known && newest.rows.length >= FULL && isAfter(row, newest.rows.at(-1)!)))
    return [...parts, newPart([row])]
  const others = known ? change(parts, row, rows => rows.filter(one => one !== known)) : [...parts]
  const at = Math.max(0, others.findLastIndex(({ rows }) => rows.length > 0 && isAfter(row, rows[0])))
  const { key, rows } = others[at]
  const from = rows.findIndex(one => isAfter(one, row))
  others[at] = { key, rows: from < 0 ? [...rows, row] : [...rows.slice(0, from), row, ...rows.slice(from)] }
  return others.filter(isFilled)
}

/** The parts without the messages that have gone */
export function takeOut(parts: HistoryPart[], gone: (row: MessageWithFile) => boolean): HistoryPart[] {
  return parts.map(part => part.rows.some(gone) ? { ...part, rows: part.rows.filter(row => !gone(row)) } : part).filter(isFilled)
}
