import type { ChatReference } from '../types'
import type { Clause } from '@/db/conditions'
import { CHAT_OF_MESSAGE } from '@/db/messageTables'

/** Creates the SQL condition for all messages of a chat, sent and received. An index sorts them by time. */
export function createChatMessagesClause({ type, id }: ChatReference, me: number): Clause {
  return {
    sql: `type = ? AND ${CHAT_OF_MESSAGE} = ? AND ? IN (sender, receiver)`,
    values: [type, type === 'group' ? id : id + me, id],
  }
}
