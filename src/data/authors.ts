import type { MessageRow } from './types'
import { sameId } from '@/common/ids'
import { useUser } from '@/store/user'

/** In a group the member who wrote it, else the sender */
export const authorOf = ({ type, sender, extra }: MessageRow): number => type === 'group' ? extra : sender

const OF_PEOPLE = new Set(['chat', 'group', 'official'])

export function isOwn(row: MessageRow): boolean {
  return OF_PEOPLE.has(row.type) && sameId(authorOf(row), useUser().user?.id)
}

/** The server doesn't know it: an own message that hasn't arrived there, or a line of this device. */
export const isHereOnly = (row: MessageRow): boolean => row.isLocal === 1 || (isOwn(row) && (row.loading === 1 || row.fail > 0))
