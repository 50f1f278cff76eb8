import type { ListedChat } from '@/data/chats/conversations'
import { rowKey } from '@/features/chats/conversation'

/** The place of the next chat with unread messages below the one found last; after the last one it begins again. The first row when all is read. */
export function nextUnread(rows: readonly ListedChat[], last: string): number {
  const from = rows.findIndex(row => rowKey(row) === last)
  const below = rows.findIndex((row, place) => place > from && row.badge > 0)
  return below >= 0 ? below : Math.max(0, rows.findIndex(row => row.badge > 0))
}
