import type { ChatKey } from './types'
import type { Clause } from '@/db/conditions'

/** What happens in a group without anybody writing: members join, quit, become managers or cease to be. */
const UNCOUNTED = `('302', '311', '327', '328')`

/** Of rows of `Messages`: unread by the user, who is the only value to be bound */
export const UNREAD = `unread = 1 AND (type <> 'group' OR (extra <> ? AND action NOT IN ${UNCOUNTED}))`

/** What others wrote in the chat and the user hasn't read */
export function unreadInChat({ type, id }: ChatKey, me: number): Clause {
  return {
    sql: `unread = 1 AND type = ? AND sender = ? AND (type <> 'group' OR extra <> ?)`,
    values: [type, id, me],
  }
}
