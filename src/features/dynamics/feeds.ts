import type { Ref, ShallowRef } from 'vue'
import type { FeedPage, FeedPlace } from '@/api/dynamics'
import type { Pager } from '@/frame/pager'
import type { DynamicPost } from '@/wire/dynamics'
import { ref } from 'vue'
import { followAuthors, followPosts } from '@/features/dynamics/posts'
import { usePager } from '@/frame/pager'

export interface Feed extends Pager<DynamicPost> {
  items: ShallowRef<DynamicPost[]>
  /** The post on show */
  index: Ref<number>
  /** Loads it for the first time, when it is first wanted. */
  begin: () => void
  /** From the newest post on */
  refresh: () => Promise<void>
  /** The same, if anybody has wanted it yet */
  renew: () => void
}

const FURTHER = 5

/** Posts that the server hands out in its own order; each reply says how to ask for the next part. */
export function useFeed(load: (place: FeedPlace) => Promise<FeedPage>): Feed {
  const start: FeedPlace = { currentPage: 1, total: 0 }
  let place = start
  const index = ref(0)
  let newest = 0
  const pager: Pager<DynamicPost> = usePager<DynamicPost>(async () => {
    const own = ++newest
    const known = new Set(place === start ? [] : pager.items.value.map(({ id }) => id))
    const bringsNothing = ({ posts }: FeedPage) => posts.every(({ id }) => known.has(id))
    let page = await load(place)
    // A part may hold nothing of what is wanted, and some servers begin anew behind the last one.
    for (let further = 0; bringsNothing(page) && !page.last && further < FURTHER; further++)
      page = await load(page)
    // A feed that was begun anew doesn't go on where an older request has led.
    if (own === newest)
      place = page
    return { content: page.posts, totalElements: page.last || bringsNothing(page) ? 0 : Infinity }
  })
  followPosts(pager.items)
  followAuthors(pager.items)

  let begun = false
  async function refresh() {
    begun = true
    place = start
    await pager.restart()
    index.value = 0
  }
  return { ...pager, index, refresh, restart: refresh, begin: () => !begun && refresh(), renew: () => begun && refresh() }
}
