import type { ChatListRow } from '@/data/chats/conversations'
import { chatRowKey } from '@/features/chats/conversation'

/**
 * Returns the index of the next unread chat after the row with the key `last`, starting over at the end. 0 if
 * everything is read.
 */
export function findNextUnread(rows: readonly ChatListRow[], last: string): number {
  const from = rows.findIndex(row => chatRowKey(row) === last)
  const below = rows.findIndex((row, place) => place > from && row.badge > 0)
  return below >= 0 ? below : Math.max(0, rows.findIndex(row => row.badge > 0))
}
