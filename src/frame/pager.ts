import type { Ref, ShallowRef } from 'vue'
import type { Id } from '@/common/ids'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'

export interface PageRequest {
  pageNum: number
  pageSize: number
}

/** One page of a list, with the number of items on all pages */
export interface CountedPage<T> {
  /** The items of this page; missing if there are none, because some servers omit empty lists */
  content?: T[]
  totalElements: number
}

/** Turns a complete list, which the server doesn't split into pages, into the only page of a pager. */
export const toSinglePage = <T>(content: T[] = []): CountedPage<T> => ({ content, totalElements: content.length })

export interface PagerOptions<T> {
  pageSize?: number
  /** Returns the unique key of an item; by default its `id` */
  key?: (item: T) => Id
}

export interface Pager<T> {
  items: ShallowRef<T[]>
  /** Number of items on all pages, or of those loaded so far if the server doesn't send a total */
  total: Ref<number>
  /** `isComplete`: the last page has been loaded. `empty`: that has happened, and there are no items. */
  loading: Ref<boolean>
  failed: Ref<boolean>
  isComplete: Ref<boolean>
  empty: Ref<boolean>
  restart: () => Promise<void>
  /**
   * Loads the next page. `retries` is false for automatic calls, which do nothing after a failed request, instead of
   * repeating it endlessly.
   */
  loadMore: (retries?: boolean) => Promise<void>
  /** Removes an item from the displayed list. Pages may also change `items` directly. */
  remove: (item: T) => void
  /**
   * Call this when an item was removed from the server's list but stays visible, or was added again. Otherwise the
   * pager would skip items when it loads the next page.
   */
  setListed: (key: Id, isListed: boolean) => void
}

/**
 * Loads a list page by page. Sends one request at a time, ignores outdated responses and duplicate items, and goes on
 * to the next page only after success.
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
  let restartCount = 0
  /**
   * Whether `loadMore` was called and hasn't succeeded yet. If `restart` interrupts it, the second page is loaded right
   * after the first one.
   */
  let isMoreRequested = false
  /** Whether the first page is loaded next, which replaces the whole list */
  let isFirstPage = true
  /** Keys of items that are still displayed although the server's list no longer contains them */
  const removedKeys = new Set<string>()
  const countListed = () => items.value.filter(item => !removedKeys.has(String(key(item)))).length
  /**
   * How many of the displayed items were in the server's list when the last page arrived. If some were removed since,
   * the following items have moved up to earlier pages, which `loadMore` then loads again.
   */
  let listedCount = 0
  /** Keys of the latest page, if all its items were displayed already; otherwise empty */
  let knownPageKeys = ''

  async function request(): Promise<void> {
    const ownRestartCount = restartCount
    loading.value = true
    failed.value = false
    try {
      const reply = await load({ pageNum, pageSize })
      if (ownRestartCount !== restartCount)
        return
      const page = Array.isArray(reply) ? reply : reply.content ?? []
      page.forEach(item => removedKeys.delete(String(key(item))))
      const existingKeys = new Set(isFirstPage ? [] : items.value.map(item => String(key(item))))
      const newItems = page.filter(item => !existingKeys.has(String(key(item))) && existingKeys.add(String(key(item))))
      items.value = isFirstPage ? newItems : [...items.value, ...newItems]
      listedCount = countListed()
      total.value = Array.isArray(reply) ? items.value.length : reply.totalElements
      // Some servers repeat their last page. A single known page may also mean that the list has grown at its start.
      const pageKeys = newItems.length ? '' : page.map(key).join()
      const isRepeated = !!pageKeys && pageKeys === knownPageKeys
      knownPageKeys = pageKeys
      isComplete.value = isRepeated || (Array.isArray(reply) ? page.length < pageSize : !page.length || listedCount >= reply.totalElements)
      isMoreRequested &&= isFirstPage
      isFirstPage = false
      pageNum++
    }
    catch {
      failed.value ||= ownRestartCount === restartCount
    }
    finally {
      if (ownRestartCount === restartCount)
        loading.value = false
    }
  }

  async function loadMore(retries = true): Promise<void> {
    // The end of an empty list is in view at once and would load page 1 a second time, so only `restart` loads page 1.
    const hasNotBegun = isFirstPage && !items.value.length
    if (loading.value || isComplete.value || hasNotBegun || (failed.value && !retries))
      return
    isMoreRequested = true
    const previousLength = items.value.length
    const remaining = countListed()
    pageNum = Math.max(1, pageNum - Math.ceil(Math.max(0, listedCount - remaining) / pageSize))
    listedCount = remaining
    await request()
    // All items of this page were displayed already. The list hasn't grown, so nothing else would load the next page.
    if (!failed.value && items.value.length === previousLength)
      await loadMore()
  }

  onScopeDispose(() => restartCount++)

  return {
    items,
    total,
    loading,
    failed,
    isComplete,
    empty: computed(() => isComplete.value && !items.value.length),
    async restart() {
      restartCount++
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
    setListed(itemKey, isListed) {
      if (isListed)
        removedKeys.delete(String(itemKey))
      else
        removedKeys.add(String(itemKey))
    },
  }
}
