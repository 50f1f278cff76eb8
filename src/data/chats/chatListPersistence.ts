import type { ChatListRow } from './conversations'
import { markRaw, watch } from 'vue'
import { throttle } from '@/common/flow/throttle'
import { onAppEvent } from '@/frame/appEvents'
import { saveChatTabAsSplash } from '@/frame/splash'
import { isNativeApp } from '@/platform/platform'
import { getItem, setItem } from '@/store/cache'
import { useRoot } from '@/store/root'
import { useUser } from '@/store/user'
import { showUnreadAndRequestCounts } from './badges'

declare module '@/store/cache' {
  interface StoredValues {
    /** The first rows of the chat list when it last changed, shown at the next start */
    firstScreen: Owned<ChatListRow[]>
    /** The numbers of unread messages and friend requests when they last changed, shown at the next start */
    firstBadges: Owned<[messages: number, requests: number]>
  }
}

const SAVED_ROWS = 15
const SAVE_INTERVAL_MS = 1000

/**
 * In browsers, shows the saved chat list until the database is open, and keeps saving it. Phones open the database fast
 * enough, and their storage is included in backups, which must not contain messages.
 */
export function restoreAndPersistChatList(): void {
  if (isNativeApp)
    return
  const user = useUser()
  const root = useRoot()
  const ownedByUser = <Kept>(kept?: { owner: number, value: Kept }) => user.user && kept?.owner === user.user.id ? kept.value : undefined
  user.replyList = markRaw(ownedByUser(getItem('firstScreen')) ?? [])
  showUnreadAndRequestCounts(...ownedByUser(getItem('firstBadges')) ?? [0, 0])

  const saveSplash = () => user.user && user.replyList.length && saveChatTabAsSplash(user.user.id)
  const save = throttle(() => {
    if (!user.user)
      return
    const owner = user.user.id
    setItem('firstScreen', { owner, value: (user.replyList as ChatListRow[]).slice(0, SAVED_ROWS) })
    setItem('firstBadges', { owner, value: [root.index_num, root.book_num] })
    saveSplash()
  }, SAVE_INTERVAL_MS, 2)
  watch(() => [user.replyList, root.index_num, root.book_num], save, { flush: 'sync' })
  onAppEvent('appHide', saveSplash)
}
