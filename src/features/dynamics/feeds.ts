import type { Ref, ShallowRef } from 'vue'
import type { FeedCursor, FeedPage } from '@/api/dynamics'
import type { Pager } from '@/frame/pager'
import type { DynamicPost } from '@/wire/dynamics'
import { ref, watch } from 'vue'
import { keepPostsUpdated } from '@/features/dynamics/posts'
import { usePager } from '@/frame/pager'

export interface PostFeed extends Pager<DynamicPost> {
  items: ShallowRef<DynamicPost[]>
  /** Index of the post on screen */
  index: Ref<number>
  loadOnce: () => void
  /** Reloads the feed and returns to its newest post. */
  refresh: () => Promise<void>
  refreshIfLoaded: () => void
}

const MAX_EMPTY_PAGES = 5

/**
 * Loads a feed of posts page by page: each response contains the cursor of the next page. Keeps the loaded posts up to
 * date.
 */
export function usePostFeed(load: (place: FeedCursor) => Promise<FeedPage>): PostFeed {
  /**
   * The cursor of each page, in order. After posts were removed, the pager loads earlier pages again, because the
   * following posts have moved up to them.
   */
  let cursors: FeedCursor[] = []
  const index = ref(0)
  const pager: Pager<DynamicPost> = usePager<DynamicPost>(async ({ pageNum }) => {
    if (pageNum === 1)
      cursors = [{ currentPage: 1, total: 0 }]
    // A response that was requested before a refresh must not change the new cursors.
    const ownCursors = cursors
    const existingIds = new Set(pageNum === 1 ? [] : pager.items.value.map(({ id }) => id))
    const hasNothingNew = ({ posts }: FeedPage) => posts.every(({ id }) => existingIds.has(id))
    let page = await load(ownCursors[pageNum - 1])
    // A page may contain no posts that the user can see, and after the last page some servers start again with the
    // first. Tries a few more pages before the feed counts as ended.
    for (let skippedPages = 0; hasNothingNew(page) && !page.last && skippedPages < MAX_EMPTY_PAGES; skippedPages++)
      page = await load(page)
    ownCursors[pageNum] = page
    return { content: page.posts, totalElements: page.last || hasNothingNew(page) ? 0 : Infinity }
  })
  keepPostsUpdated(pager.items)
  // When the user has hidden the author of all loaded posts, none is left to swipe, which would load the next ones.
  watch(pager.items, posts => posts.length || pager.loadMore(false))

  let isLoaded = false
  async function refresh() {
    isLoaded = true
    await pager.restart()
    index.value = 0
  }
  return { ...pager, index, refresh, restart: refresh, loadOnce: () => !isLoaded && refresh(), refreshIfLoaded: () => isLoaded && refresh() }
}
