import type { Ref, ShallowRef } from 'vue'
import type { FeedCursor, FeedPage } from '@/api/dynamics'
import type { Pager } from '@/frame/pager'
import type { DynamicPost } from '@/wire/dynamics'
import { ref } from 'vue'
import { keepFollowStateUpdated, keepPostsUpdated } from '@/features/dynamics/posts'
import { usePager } from '@/frame/pager'

export interface PostFeed extends Pager<DynamicPost> {
  items: ShallowRef<DynamicPost[]>
  /** Index of the post on screen */
  index: Ref<number>
  /** Loads the feed when it's displayed for the first time. */
  loadOnce: () => void
  /** Reloads the feed from the newest post. */
  refresh: () => Promise<void>
  /** Reloads the feed if it was loaded before. */
  refreshIfLoaded: () => void
}

const MAX_EMPTY_PAGES = 5

/** A feed in the server's own order; each response contains the position of the next page. */
export function usePostFeed(load: (place: FeedCursor) => Promise<FeedPage>): PostFeed {
  const start: FeedCursor = { currentPage: 1, total: 0 }
  let place = start
  const index = ref(0)
  let requestCount = 0
  const pager: Pager<DynamicPost> = usePager<DynamicPost>(async () => {
    const requestId = ++requestCount
    const existingIds = new Set(place === start ? [] : pager.items.value.map(({ id }) => id))
    const hasNothingNew = ({ posts }: FeedPage) => posts.every(({ id }) => existingIds.has(id))
    let page = await load(place)
    // A page may contain no matching posts, and some servers start again after the last one.
    for (let further = 0; hasNothingNew(page) && !page.last && further < MAX_EMPTY_PAGES; further++)
      page = await load(page)
    // After a refresh, an older response must not change the position.
    if (requestId === requestCount)
      place = page
    return { content: page.posts, totalElements: page.last || hasNothingNew(page) ? 0 : Infinity }
  })
  keepPostsUpdated(pager.items)
  keepFollowStateUpdated(pager.items)

  let isLoaded = false
  async function refresh() {
    isLoaded = true
    place = start
    await pager.restart()
    index.value = 0
  }
  return { ...pager, index, refresh, restart: refresh, loadOnce: () => !isLoaded && refresh(), refreshIfLoaded: () => isLoaded && refresh() }
}
