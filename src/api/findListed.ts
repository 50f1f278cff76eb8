import type { CountedPage } from '@/frame/pager'

/** Looks through a list to its end. `pages` count from 1. */
export async function findListed<One>(pages: (page: number) => Promise<CountedPage<One>>, isIt: (one: One) => boolean): Promise<One | undefined> {
  for (let [page, seen] = [1, 0]; ; page++) {
    const { content = [], totalElements } = await pages(page)
    const found = content.find(isIt)
    seen += content.length
    if (found || !content.length || seen >= totalElements)
      return found
  }
}
