import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { setTabBadge } from '@/frame/tabBar/tabBar'
import { useRoot } from '@/store/root'
import { shareRuns } from '../shareRuns'

const CHAT_TAB = 0

export function showBadges(messages: number, requests: number): void {
  const root = useRoot()
  root.index_num = messages
  root.book_num = requests
  setTabBadge(CHAT_TAB, messages + requests)
  raise('setAppBadge', messages + requests)
}

/** Adds up what the rows of the chat list count, less what is muted, for the chat tab and the app's icon. */
export const handleTabBarBadge = shareRuns(async () => {
  const db = database()
  const [[{ messages }], [{ requests }]] = await Promise.all([
    db.all<{ messages: number }>('SELECT coalesce(sum(badge), 0) AS messages FROM Replys WHERE disturb IS NOT 1'),
    db.all<{ requests: number }>('SELECT count(*) AS requests FROM News WHERE unread = 1'),
  ])
  if (db.closed)
    return
  showBadges(messages, requests)
})
