/**
 * Turns a cursor-based list into one with page numbers by remembering the cursor of each page. Reloading the first page
 * discards old cursors.
 */
export function withPageNumbers<Cursor, Page, Given extends unknown[] = []>(load: (from: Cursor | undefined, ...args: Given) => Promise<{ page: Page, next?: Cursor }>) {
  let cursors: (Cursor | undefined)[] = []
  return async (pageNum: number, ...args: Given): Promise<Page> => {
    if (pageNum === 1)
      cursors = []
    const own = cursors
    const { page, next } = await load(own[pageNum - 1], ...args)
    own[pageNum] = next
    return page
  }
}
