import type { ListedChat } from './conversations'
import { markRaw, watch } from 'vue'
import { throttle } from '@/common/flow/pace'
import { keepPicture } from '@/frame/firstPicture'
import { onNews } from '@/frame/news'
import { onPhone } from '@/platform/shell'
import { getItem, setItem } from '@/store/cache'
import { useRoot } from '@/store/root'
import { useUser } from '@/store/user'
import { showBadges } from './badges'

declare module '@/store/cache' {
  interface Stored {
    /** The chats that the list showed last */
    firstScreen: Owned<ListedChat[]>
    /** The messages and requests that were counted last */
    firstBadges: Owned<[messages: number, requests: number]>
  }
}

const ROWS = 15
const WRITE_MS = 1000

/**
 * Begins with the chats that were shown last, so that nobody waits for the database: what it holds takes their place a
 * moment later. A phone's own database opens as fast, and its storage goes into backups, where messages don't belong.
 */
export function keepFirstScreen(): void {
  if (onPhone)
    return
  const user = useUser()
  const root = useRoot()
  const ofUser = <Kept>(kept?: { owner: number, value: Kept }) => user.user && kept?.owner === user.user.id ? kept.value : undefined
  user.replyList = markRaw(ofUser(getItem('firstScreen')) ?? [])
  showBadges(...ofUser(getItem('firstBadges')) ?? [0, 0])

  const picture = () => user.user && user.replyList.length && keepPicture(user.user.id)
  const keep = throttle(() => {
    if (!user.user)
      return
    const owner = user.user.id
    setItem('firstScreen', { owner, value: (user.replyList as ListedChat[]).slice(0, ROWS) })
    setItem('firstBadges', { owner, value: [root.index_num, root.book_num] })
    picture()
  }, WRITE_MS, 2)
  watch(() => [user.replyList, root.index_num, root.book_num], keep, { flush: 'sync' })
  onNews('appHide', picture)
}
