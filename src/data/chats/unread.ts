import type { ChatKey } from '../types'
import type { Clause } from '@/db/conditions'
import { ACTION, toSqlList } from '@/wire/packets'

/** Group events that don't count as unread messages */
const NOT_COUNTED = toSqlList('memberLeft', 'membersJoined', 'managersNamed', 'managersDismissed')

/** Excludes the user's own messages; binds the user's id. A robot may have the same id. */
const FROM_OTHERS = `(type NOT IN ('group', 'official') OR extra <> ? OR action = '${ACTION.robotMessage}')`

/** Selects messages that count as unread; binds the user's id. */
export const UNREAD = `unread = 1 AND ${FROM_OTHERS} AND (type <> 'group' OR action NOT IN ${NOT_COUNTED})`

/** Selects the unread messages in a chat that others have sent. */
export function createUnreadMessagesClause({ type, id }: ChatKey, me: number): Clause {
  return {
    sql: `unread = 1 AND type = ? AND sender = ? AND ${FROM_OTHERS}`,
    values: [type, id, me],
  }
}
