import type { CountedPage } from '@/frame/pager'

/** Searches a paged list for an item until found or at the end. Pages start at 1. */
export async function findInPages<One>(pages: (page: number) => Promise<CountedPage<One>>, matches: (one: One) => boolean): Promise<One | undefined> {
  for (let [page, seen] = [1, 0]; ; page++) {
    const { content = [], totalElements } = await pages(page)
    const found = content.find(matches)
    seen += content.length
    if (found || !content.length || seen >= totalElements)
      return found
  }
}
