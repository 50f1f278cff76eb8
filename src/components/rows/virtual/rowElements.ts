/** A rendered row, with the id of the DOM element that displays it */
export interface RowElement<Row> {
  id: number
  key: string | number
  row: Row
  /** Index in the whole list */
  place: number
}

let lastId = 0

/** Assigns elements to the rows; rows that are rendered already keep theirs. */
export function assignRowElements<Row>(current: readonly RowElement<Row>[], rows: Omit<RowElement<Row>, 'id'>[]): RowElement<Row>[] {
  const own = new Map(current.map(({ key, id }) => [key, id]))
  return rows.map(row => ({ ...row, id: own.get(row.key) ?? ++lastId }))
}

/**
 * Does the same while scrolling, but reuses the elements of hidden rows for new ones, wherever they are in the
 * document. Unused elements are kept, and a focused element stays with its row.
 */
export function reuseRowElements<Row>(before: readonly RowElement<Row>[], rows: Omit<RowElement<Row>, 'id'>[], newRows: Omit<RowElement<Row>, 'id'>[], focused?: RowElement<Row>): RowElement<Row>[] {
  const staying = new Set(rows.map(({ key }) => key))
  const coming = [...newRows]
  const seats = before.map(seat => staying.has(seat.key) || seat === focused || !coming.length ? seat : { ...coming.shift()!, id: seat.id })
  return [...seats, ...coming.map(row => ({ ...row, id: ++lastId }))]
}
