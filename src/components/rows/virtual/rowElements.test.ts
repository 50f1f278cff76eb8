/*
 * Checks how element ids move between rows while a list scrolls, and that coming to rest restores
 * list order without creating new ids.
 */
import { expect, it } from 'vitest'
import { assignStableElementIds, reuseRowElements } from './rowElements'

const rows = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => ({ key: from + at, row: `row ${from + at}`, place: from + at }))
const keys = (seats: { key: string | number }[]) => seats.map(({ key }) => key)

it('reuses the elements of hidden rows for new ones, and sorts them when scrolling ends', () => {
  const resting = assignStableElementIds([], rows(0, 4))
  const ids = resting.map(({ id }) => id)

  // Rows 0 and 1 have left but only row 4 is new, so it takes row 0's element and row 1 stays as a
  // spare.
  const flying = reuseRowElements(resting, rows(2, 6), rows(4, 5))
  expect(keys(flying)).toEqual([4, 1, 2, 3])
  expect(flying.map(({ id }) => id)).toEqual(ids)
  const further = reuseRowElements(flying, rows(2, 6), rows(5, 6))
  expect(keys(further)).toEqual([4, 5, 2, 3])

  const atRest = assignStableElementIds(further, rows(2, 6))
  expect(keys(atRest)).toEqual([2, 3, 4, 5])
  expect(atRest.map(({ id }) => id).toSorted()).toEqual(ids.toSorted())
})

it('keeps a focused element for its row, and creates elements if none is free', () => {
  const resting = assignStableElementIds([], rows(0, 2))
  // Focus holds row 0's element, so row 2 takes row 1's and row 3 gets a new id.
  expect(keys(reuseRowElements(resting, rows(2, 4), rows(2, 4), resting[0]))).toEqual([0, 2, 3])
})
