import type { ChatKey } from '../types'
import type { Clause } from '@/db/conditions'
import { ACTION, inSql } from '@/wire/packets'

/** What happens in a group without anybody writing: members join, quit, become managers or cease to be. */
const UNCOUNTED = inSql('memberLeft', 'membersJoined', 'managersNamed', 'managersDismissed')

/** The user didn't write it; the only value to be bound. A robot may have the user's number. */
const OF_OTHERS = `(type NOT IN ('group', 'official') OR extra <> ? OR action = '${ACTION.robotMessage}')`

/** Of rows of `Messages`: unread by the user, who is the only value to be bound */
export const UNREAD = `unread = 1 AND ${OF_OTHERS} AND (type <> 'group' OR action NOT IN ${UNCOUNTED})`

/** What others wrote in the chat and the user hasn't read */
export function unreadInChat({ type, id }: ChatKey, me: number): Clause {
  return {
    sql: `unread = 1 AND type = ? AND sender = ? AND ${OF_OTHERS}`,
    values: [type, id, me],
  }
}
