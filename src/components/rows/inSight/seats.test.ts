/*
 * Checks that seats keep their ids while rows change: each result is fed into the next call, so an
 * id that persists stands for a reused element.
 */
import { expect, it } from 'vitest'
import { passSeats, takeSeats } from './seats'

const rows = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => ({ key: from + at, row: `row ${from + at}`, place: from + at }))
const keys = (seats: { key: string | number }[]) => seats.map(({ key }) => key)

it('hands the elements of rows that left to rows that come, and puts them in order at rest', () => {
  const resting = takeSeats([], rows(0, 4))
  const ids = resting.map(({ id }) => id)

  // Only row 4 comes, so it takes the seat of row 0; row 1 has left too but keeps its seat until
  // row 5 needs one.
  const flying = passSeats(resting, rows(2, 6), rows(4, 5))
  expect(keys(flying)).toEqual([4, 1, 2, 3])
  expect(flying.map(({ id }) => id)).toEqual(ids)
  const further = passSeats(flying, rows(2, 6), rows(5, 6))
  expect(keys(further)).toEqual([4, 5, 2, 3])

  const atRest = takeSeats(further, rows(2, 6))
  expect(keys(atRest)).toEqual([2, 3, 4, 5])
  expect(atRest.map(({ id }) => id).toSorted()).toEqual(ids.toSorted())
})

it('leaves the focus with its row, and adds elements where none is free', () => {
  const resting = takeSeats([], rows(0, 2))
  // Row 0 has left but holds the focus, so row 2 gets the seat of row 1 and row 3 a new one.
  expect(keys(passSeats(resting, rows(2, 4), rows(2, 4), resting[0]))).toEqual([0, 2, 3])
})
