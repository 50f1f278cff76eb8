import type { ChatListRow } from '@/data/chats/conversations'
import { chatRowKey } from '@/features/chats/conversation'

/**
 * Returns the index of the next unread chat below the row with the key `lastKey`, continuing at the top after the last
 * one. Returns 0 if everything is read.
 */
export function findNextUnreadChatIndex(rows: readonly ChatListRow[], lastKey: string): number {
  const lastIndex = rows.findIndex(row => chatRowKey(row) === lastKey)
  const indexBelow = rows.findIndex((row, place) => place > lastIndex && row.badge > 0)
  return indexBelow >= 0 ? indexBelow : Math.max(0, rows.findIndex(row => row.badge > 0))
}
