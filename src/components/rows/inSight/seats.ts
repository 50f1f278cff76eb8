/** A row that is drawn, in the element that it has taken */
export interface Seat<Row> {
  id: number
  key: string | number
  row: Row
  /** In the whole list */
  place: number
}

let ids = 0

/** Rows that are to be drawn, each in the element that it has already. */
export function takeSeats<Row>(before: readonly Seat<Row>[], rows: Omit<Seat<Row>, 'id'>[]): Seat<Row>[] {
  const own = new Map(before.map(({ key, id }) => [key, id]))
  return rows.map(row => ({ ...row, id: own.get(row.key) ?? ++ids }))
}

/**
 * The same while the list flies by: each row that comes takes over the element of one that has left, wherever it stands in
 * the document. Elements that nobody needs just now wait, and one that holds the focus isn't taken from its row.
 */
export function passSeats<Row>(before: readonly Seat<Row>[], rows: Omit<Seat<Row>, 'id'>[], come: Omit<Seat<Row>, 'id'>[], focused?: Seat<Row>): Seat<Row>[] {
  const staying = new Set(rows.map(({ key }) => key))
  const coming = [...come]
  const seats = before.map(seat => staying.has(seat.key) || seat === focused || !coming.length ? seat : { ...coming.shift()!, id: seat.id })
  return [...seats, ...coming.map(row => ({ ...row, id: ++ids }))]
}
