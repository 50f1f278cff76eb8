import type { ListedChat } from './conversations'
import { markRaw, watch } from 'vue'
import { throttle } from '@/common/flow/pace'
import { onPhone } from '@/platform/shell'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** The chats that the list showed last */
    firstScreen: Owned<ListedChat[]>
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
  const kept = getItem('firstScreen')
  if (user.user && kept?.owner === user.user.id)
    user.replyList = markRaw(kept.value)

  const keep = throttle(() => {
    if (user.user)
      setItem('firstScreen', { owner: user.user.id, value: (user.replyList as ListedChat[]).slice(0, ROWS) })
  }, WRITE_MS, 2)
  watch(() => user.replyList, keep, { flush: 'sync' })
}
