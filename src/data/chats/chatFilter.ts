import type { ChatKey } from '../types'
import type { Clause } from '@/db/conditions'
import { CHAT_OF_MESSAGE } from '@/db/messageTables'

/** Selects the messages of one chat in both directions. The index on this expression is sorted by time. */
export function createChatMessagesClause({ type, id }: ChatKey, me: number): Clause {
  return {
    sql: `type = ? AND ${CHAT_OF_MESSAGE} = ? AND ? IN (sender, receiver)`,
    values: [type, type === 'group' ? id : id + me, id],
  }
}
