import { expect, it } from 'vitest'
import { directionOf, isSwipe, pageAfter } from './gesture'

it.each([
  [3, 5, undefined],
  [0, 6, 'down'],
  [40, -6, 'up'],
  [6, 5, 'right'],
  [-6, 0, 'left'],
])('reads %i, %i as %s', (x, y, direction) => {
  expect(directionOf(x, y)).toBe(direction)
})

it.each([
  ['a touch that trembles', 5, 100, 1],
  ['a slow pull of 200 px', -200, 401, 1],
  ['a slow pull of 201 px', -201, 401, 2],
  ['a flick', -20, 400, 2],
  ['a flick back', 20, 400, 0],
  ['a pull over two screens', -2000, 900, 2],
])('%s leads from the second page to %i', (_, travel, ms, page) => {
  expect(pageAfter(1, 3, travel, ms)).toBe(page)
})

it('stays at both ends', () => {
  expect([pageAfter(0, 3, 300, 100), pageAfter(2, 3, -300, 100), pageAfter(0, 1, -300, 100), pageAfter(0, 0, -300, 100)]).toEqual([0, 2, 0, 0])
})

it.each([
  [60, 20, true],
  [-51, -29, true],
  [50, 0, false],
  [60, 40, false],
])('takes %i px to the side and %i down for a swipe: %s', (x, y, swipe) => {
  expect(isSwipe(x, y)).toBe(swipe)
})
