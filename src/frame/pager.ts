import type { Ref, ShallowRef } from 'vue'
import type { Id } from '@/common/ids'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'

export interface PageRequest {
  pageNum: number
  pageSize: number
}

/** A page of a list with the total number of items */
export interface CountedPage<T> {
  /** Some servers omit an empty list. */
  content?: T[]
  totalElements: number
}

/** Wraps a list without pages as one complete page. */
export const toSinglePage = <T>(content: T[] = []): CountedPage<T> => ({ content, totalElements: content.length })

export interface PagerOptions<T> {
  pageSize?: number
  /** Returns what identifies an item; by default its `id` */
  key?: (item: T) => Id
}

export interface Pager<T> {
  items: ShallowRef<T[]>
  /** The total number of items, if the server sends it */
  total: Ref<number>
  /** The states of a list: loading, failed, complete, empty */
  loading: Ref<boolean>
  failed: Ref<boolean>
  isComplete: Ref<boolean>
  empty: Ref<boolean>
  restart: () => Promise<void>
  /** Loads the next page. `retries` is false for automatic calls, which must not repeat a failed request. */
  loadMore: (retries?: boolean) => Promise<void>
  /** Removes an item. Pages may also change `items` directly. */
  remove: (item: T) => void
  /** Tells the pager that an item which stays visible was removed from the server's list, or added again. */
  setListed: (key: Id, isListed: boolean) => void
}

/**
 * Loads a list page by page. Runs one request at a time, ignores outdated responses and duplicates, and advances only
 * after success.
 */
export function usePager<T extends object>(
  load: (request: PageRequest) => Promise<T[] | CountedPage<T>>,
  { pageSize = 20, key = item => (item as { id: Id }).id }: PagerOptions<T> = {},
): Pager<T> {
  const items = shallowRef<T[]>([])
  const total = ref(0)
  const loading = ref(false)
  const failed = ref(false)
  const isComplete = ref(false)
  let pageNum = 1
  let start = 0
  /** The user has reached the end and waits for the next page. */
  let isMoreRequested = false
  /** The next page replaces the whole list. */
  let isFirstPage = true
  /** Keys of visible items that the server's list no longer contains */
  const removedKeys = new Set<string>()
  const countListed = () => items.value.filter(item => !removedKeys.has(String(key(item)))).length
  /**
   * The number of items in the server's list when the last page arrived. If some were removed since, the following ones
   * have moved up.
   */
  let listedCount = 0

  async function request(): Promise<void> {
    const startedWith = start
    loading.value = true
    failed.value = false
    try {
      const reply = await load({ pageNum, pageSize })
      if (startedWith !== start)
        return
      const page = Array.isArray(reply) ? reply : reply.content ?? []
      page.forEach(item => removedKeys.delete(String(key(item))))
      const existingKeys = new Set(isFirstPage ? [] : items.value.map(item => String(key(item))))
      const newItems = page.filter(item => !existingKeys.has(String(key(item))) && existingKeys.add(String(key(item))))
      items.value = isFirstPage ? newItems : [...items.value, ...newItems]
      listedCount = countListed()
      total.value = Array.isArray(reply) ? items.value.length : reply.totalElements
      isComplete.value = Array.isArray(reply) ? page.length < pageSize : !page.length || listedCount >= reply.totalElements
      isMoreRequested &&= isFirstPage
      isFirstPage = false
      pageNum++
    }
    catch {
      failed.value ||= startedWith === start
    }
    finally {
      if (startedWith === start)
        loading.value = false
    }
  }

  async function loadMore(retries = true): Promise<void> {
    // The end of an empty list is always visible, so only `restart` loads the first page.
    const hasNotBegun = isFirstPage && !items.value.length
    if (loading.value || isComplete.value || hasNotBegun || (failed.value && !retries))
      return
    isMoreRequested = true
    const known = items.value.length
    const remaining = countListed()
    pageNum = Math.max(1, pageNum - Math.ceil(Math.max(0, listedCount - remaining) / pageSize))
    listedCount = remaining
    await request()
    // The page had no new items, so the end is still visible.
    if (!failed.value && items.value.length === known)
      await loadMore()
  }

  onScopeDispose(() => start++)

  return {
    items,
    total,
    loading,
    failed,
    isComplete,
    empty: computed(() => isComplete.value && !items.value.length),
    async restart() {
      start++
      pageNum = 1
      isFirstPage = true
      removedKeys.clear()
      isComplete.value = false
      await request()
      if (isMoreRequested && !failed.value)
        await loadMore()
    },
    loadMore,
    remove(item) {
      items.value = items.value.filter(other => other !== item)
    },
    setListed(key, isListed) {
      if (isListed)
        removedKeys.delete(String(key))
      else
        removedKeys.add(String(key))
    },
  }
}
