import type { ChatKey } from '../types'
import type { Clause } from '@/db/conditions'
import { CHAT_OF_MESSAGE } from '@/db/messageTables'

/** The messages of one chat, in both directions; the index on it has them in the order of time. */
export function inChat({ type, id }: ChatKey, me: number): Clause {
  return {
    sql: `type = ? AND ${CHAT_OF_MESSAGE} = ? AND ? IN (sender, receiver)`,
    values: [type, type === 'group' ? id : id + me, id],
  }
}
