import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { setTabBadge } from '@/frame/tabBar/tabBar'
import { useRoot } from '@/store/root'
import { mergeQueuedRuns } from '../mergeQueuedRuns'

const CHAT_TAB = 0

/** Shows the numbers of unread messages and friend requests on the chat tab and app icon. */
export function showUnreadAndRequestCounts(messages: number, requests: number): void {
  const root = useRoot()
  root.index_num = messages
  root.book_num = requests
  setTabBadge(CHAT_TAB, messages + requests)
  emitAppEvent('setAppBadge', messages + requests)
}

/**
 * Counts the unread messages (without muted chats) and unread friend requests, and shows their sum on the chat tab and
 * the app icon.
 */
export const handleTabBarBadge = mergeQueuedRuns(async () => {
  const db = database()
  const [[{ messages }], [{ requests }]] = await Promise.all([
    db.all<{ messages: number }>('SELECT coalesce(sum(badge), 0) AS messages FROM Replys WHERE disturb IS NOT 1'),
    db.all<{ requests: number }>('SELECT count(*) AS requests FROM News WHERE unread = 1'),
  ])
  if (db.closed)
    return
  showUnreadAndRequestCounts(messages, requests)
})
