import type { ChatReference } from '../types'
import type { Clause } from '@/db/conditions'
import { ACTION, formatActionsAsSqlList } from '@/wire/packets'

/** Group events that don't increase a chat's badge */
const UNCOUNTED_EVENTS = formatActionsAsSqlList('memberLeft', 'membersJoined', 'managersNamed', 'managersDismissed')

/**
 * SQL condition that excludes the user's own messages in groups and to official accounts; `?` is the user's id.
 * Messages of robots are kept, because a robot may have the same id as the user.
 */
const FROM_OTHERS = `(type NOT IN ('group', 'official') OR extra <> ? OR action = '${ACTION.robotMessage}')`

/** SQL condition for messages that increase a chat's badge; `?` is the user's id. */
export const COUNTS_AS_UNREAD = `unread = 1 AND ${FROM_OTHERS} AND (type <> 'group' OR action NOT IN ${UNCOUNTED_EVENTS})`

/** Creates the SQL condition for a chat's unread messages from others, even those that its badge doesn't count. */
export function createUnreadMessagesClause({ type, id }: ChatReference, me: number): Clause {
  return {
    sql: `unread = 1 AND type = ? AND sender = ? AND ${FROM_OTHERS}`,
    values: [type, id, me],
  }
}
