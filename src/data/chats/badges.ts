import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { setTabBadge } from '@/frame/tabBar/tabBar'
import { useRoot } from '@/store/root'
import { mergeRuns } from '../mergeRuns'

const CHAT_TAB = 0

export function setBadges(messages: number, requests: number): void {
  const root = useRoot()
  root.index_num = messages
  root.book_num = requests
  setTabBadge(CHAT_TAB, messages + requests)
  emitAppEvent('setAppBadge', messages + requests)
}

/** Updates the badges of the chat tab and the app icon, without muted chats. */
export const handleTabBarBadge = mergeRuns(async () => {
  const db = database()
  const [[{ messages }], [{ requests }]] = await Promise.all([
    db.all<{ messages: number }>('SELECT coalesce(sum(badge), 0) AS messages FROM Replys WHERE disturb IS NOT 1'),
    db.all<{ requests: number }>('SELECT count(*) AS requests FROM News WHERE unread = 1'),
  ])
  if (db.closed)
    return
  setBadges(messages, requests)
})
