import type { Ref, ShallowRef } from 'vue'
import type { Id } from '@/common/ids'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'

export interface PageRequest {
  pageNum: number
  pageSize: number
}

/** A page of the server that says how many there are in all */
export interface CountedPage<T> {
  /** Some servers leave an empty list out. */
  content?: T[]
  totalElements: number
}

/** A list that comes in one piece */
export const whole = <T>(content: T[] = []): CountedPage<T> => ({ content, totalElements: content.length })

export interface PagerOptions<T> {
  pageSize?: number
  /** What makes an item the same one; its `id` when not given */
  key?: (item: T) => Id
}

export interface Pager<T> {
  items: ShallowRef<T[]>
  /** How many there are in all, where the server counts them */
  total: Ref<number>
  /** The four faces of a list: loading, empty, failed, full */
  loading: Ref<boolean>
  failed: Ref<boolean>
  ended: Ref<boolean>
  empty: Ref<boolean>
  restart: () => Promise<void>
  /** The next page. After a failure only the user asks again: `retries` is false for what asks by itself. */
  more: (retries?: boolean) => Promise<void>
  /** Takes an item out. Pages may change `items` as well. */
  remove: (item: T) => void
  /** An item that stays on the screen has left the server's list, or is back in it. */
  setListed: (key: Id, isListed: boolean) => void
}

/**
 * A list that comes page by page: one request at a time, replies of an older start dropped,
 * the page number raised only by success, no item twice.
 */
export function usePager<T extends object>(
  load: (request: PageRequest) => Promise<T[] | CountedPage<T>>,
  { pageSize = 20, key = item => (item as { id: Id }).id }: PagerOptions<T> = {},
): Pager<T> {
  const items = shallowRef<T[]>([])
  const total = ref(0)
  const loading = ref(false)
  const failed = ref(false)
  const ended = ref(false)
  let pageNum = 1
  let start = 0
  /** Somebody has reached the end and waits for the next page. */
  let wanted = false
  /** The next page begins the list. */
  let begins = true
  /** Keys of items on the screen that the server's list no longer has */
  const unlisted = new Set<string>()
  const countListed = () => items.value.filter(item => !unlisted.has(String(key(item)))).length
  /** How many there were when the last page came. Where some have gone since, those behind them have moved up. */
  let listed = 0

  async function request(): Promise<void> {
    const own = start
    loading.value = true
    failed.value = false
    try {
      const reply = await load({ pageNum, pageSize })
      if (own !== start)
        return
      const page = Array.isArray(reply) ? reply : reply.content ?? []
      page.forEach(item => unlisted.delete(String(key(item))))
      const known = new Set(begins ? [] : items.value.map(item => String(key(item))))
      const fresh = page.filter(item => !known.has(String(key(item))) && known.add(String(key(item))))
      items.value = begins ? fresh : [...items.value, ...fresh]
      listed = countListed()
      total.value = Array.isArray(reply) ? items.value.length : reply.totalElements
      ended.value = Array.isArray(reply) ? page.length < pageSize : !page.length || listed >= reply.totalElements
      wanted &&= begins
      begins = false
      pageNum++
    }
    catch {
      failed.value ||= own === start
    }
    finally {
      if (own === start)
        loading.value = false
    }
  }

  async function more(retries = true): Promise<void> {
    // Without a first page the list's end is always in sight: only a start asks for that one.
    const hasNotBegun = begins && !items.value.length
    if (loading.value || ended.value || hasNotBegun || (failed.value && !retries))
      return
    wanted = true
    const known = items.value.length
    const remaining = countListed()
    pageNum = Math.max(1, pageNum - Math.ceil(Math.max(0, listed - remaining) / pageSize))
    listed = remaining
    await request()
    // Nothing in it was new: the end of the list is still in sight.
    if (!failed.value && items.value.length === known)
      await more()
  }

  onScopeDispose(() => start++)

  return {
    items,
    total,
    loading,
    failed,
    ended,
    empty: computed(() => ended.value && !items.value.length),
    async restart() {
      start++
      pageNum = 1
      begins = true
      unlisted.clear()
      ended.value = false
      await request()
      if (wanted && !failed.value)
        await more()
    },
    more,
    remove(item) {
      items.value = items.value.filter(other => other !== item)
    },
    setListed(key, isListed) {
      if (isListed)
        unlisted.delete(String(key))
      else
        unlisted.add(String(key))
    },
  }
}
