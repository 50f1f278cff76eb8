/**
 * For lists of which only the page before tells where the next one begins. It remembers where each page began, so that a
 * list that has lost rows can go back by one; what an older start of the list learns late is its own.
 */
export function byCursor<Cursor, Page, Given extends unknown[] = []>(load: (from: Cursor | undefined, ...given: Given) => Promise<{ page: Page, next?: Cursor }>) {
  let begins: (Cursor | undefined)[] = []
  return async (pageNum: number, ...given: Given): Promise<Page> => {
    if (pageNum === 1)
      begins = []
    const own = begins
    const { page, next } = await load(own[pageNum - 1], ...given)
    own[pageNum] = next
    return page
  }
}
