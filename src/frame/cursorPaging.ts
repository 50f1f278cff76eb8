/**
 * Creates a function that loads a list by page number, although the server expects a cursor: remembers the cursor at
 * which each page starts. Loading page 1 again discards the old cursors.
 */
export function createCursorPageLoader<Cursor, Page, Given extends unknown[] = []>(load: (from: Cursor | undefined, ...args: Given) => Promise<{ page: Page, next?: Cursor }>) {
  let cursors: (Cursor | undefined)[] = []
  return async (pageNum: number, ...args: Given): Promise<Page> => {
    if (pageNum === 1)
      cursors = []
    const currentCursors = cursors
    const { page, next } = await load(currentCursors[pageNum - 1], ...args)
    currentCursors[pageNum] = next
    return page
  }
}
