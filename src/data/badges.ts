import { DisturbTable } from '@/db/messageTables'
import { select } from '@/db/records'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { setTabBadge } from '@/frame/tabBar'
import { useRoot } from '@/store/root'
import { shareRuns } from './shareRuns'
import { UNREAD } from './unread'

const CHAT_TAB = 0
/** By the type of a row of `Disturbs` */
const MUTED_KINDS = ['', 'chat', 'group', 'system', 'official', 'service', 'interaction']
/** Notices of one kind have one source: one row mutes them all. */
const NOTICES = new Set(['system', 'service', 'interaction'])

function showBadges(messages: number, requests: number): void {
  const root = useRoot()
  root.index_num = messages
  root.book_num = requests
  setTabBadge(CHAT_TAB, messages + requests)
  raise('setAppBadge', messages + requests)
}

/** Counts what is unread, less what is muted, for the chat tab and the app's icon. */
export const handleTabBarBadge = shareRuns(async () => {
  const db = database()
  const [unread, disturbs, [{ requests }]] = await Promise.all([
    db.all<{ type: string, sender: number, count: number }>(`SELECT type, sender, count(*) AS count FROM Messages
      WHERE ${UNREAD} AND (type = 'group' OR receiver = ?) GROUP BY type, sender`, [db.userId, db.userId]),
    select(DisturbTable, {}, db),
    db.all<{ requests: number }>('SELECT count(*) AS requests FROM News WHERE unread = 1'),
  ])
  if (db.closed)
    return
  const key = (type: string, sender: number) => NOTICES.has(type) ? type : `${type} ${sender}`
  const muted = new Set(disturbs.map(({ type, targetId }) => key(MUTED_KINDS[type] ?? '', targetId)))
  const messages = unread.reduce((sum, { type, sender, count }) => muted.has(key(type, sender)) ? sum : sum + count, 0)
  showBadges(messages, requests)
})
