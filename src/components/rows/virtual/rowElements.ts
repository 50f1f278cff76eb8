/** A rendered row, with the id of the DOM element that displays it */
export interface RowElement<Row> {
  id: number
  key: string | number
  row: Row
  /** Index of the row in the whole list */
  place: number
}

let lastId = 0

/** Returns the rows, each with an element: rows that are rendered already keep theirs, all others get new ones. */
export function assignStableElementIds<Row>(current: readonly RowElement<Row>[], rows: Omit<RowElement<Row>, 'id'>[]): RowElement<Row>[] {
  const idsByKey = new Map(current.map(({ key, id }) => [key, id]))
  return rows.map(row => ({ ...row, id: idsByKey.get(row.key) ?? ++lastId }))
}

/**
 * Like `assignStableElementIds`, but for use while scrolling: new rows get the elements of hidden rows, wherever these
 * are in the document. Elements that aren't needed are kept, and a focused element stays with its row.
 */
export function reuseRowElements<Row>(before: readonly RowElement<Row>[], rows: Omit<RowElement<Row>, 'id'>[], newRows: Omit<RowElement<Row>, 'id'>[], focused?: RowElement<Row>): RowElement<Row>[] {
  const visibleKeys = new Set(rows.map(({ key }) => key))
  const unplacedRows = [...newRows]
  const reusedElements = before.map(element => visibleKeys.has(element.key) || element === focused || !unplacedRows.length ? element : { ...unplacedRows.shift()!, id: element.id })
  return [...reusedElements, ...unplacedRows.map(row => ({ ...row, id: ++lastId }))]
}
