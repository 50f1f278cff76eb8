import type { CountedPage } from '@/frame/pager'

/** Loads a paged list, starting at page 1, until an item matches. Returns undefined if none does. */
export async function findInPages<One>(fetchPage: (page: number) => Promise<CountedPage<One>>, matches: (one: One) => boolean): Promise<One | undefined> {
  for (let [page, loadedCount] = [1, 0]; ; page++) {
    const { content = [], totalElements } = await fetchPage(page)
    const matchingItem = content.find(matches)
    loadedCount += content.length
    if (matchingItem || !content.length || loadedCount >= totalElements)
      return matchingItem
  }
}
