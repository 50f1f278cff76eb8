/*
 * Pins the limits of the pager's gestures, mostly with values right at or next to them.
 */
import { expect, it } from 'vitest'
import { detectSwipeDirection, getPageAfterSwipe, isHorizontalSwipe } from './gesture'

// The vertical axis is tested first: 40 px sideways with 6 px up is still "up". Exactly 5 px
// doesn't count, so 6 and 5 give "right".
it.each([
  [3, 5, undefined],
  [0, 6, 'down'],
  [40, -6, 'up'],
  [6, 5, 'right'],
  [-6, 0, 'left'],
])('reads %i, %i as %s', (x, y, direction) => {
  expect(detectSwipeDirection(x, y)).toBe(direction)
})

// Indexes start at 0, so the second page is 1. Moving up (negative travel) leads onward, by one
// page at most, even for 2000 px.
it.each([
  ['a touch that hardly moves', 5, 100, 1],
  ['a slow movement of 200 px', -200, 401, 1],
  ['a slow movement of 201 px', -201, 401, 2],
  ['a flick', -20, 400, 2],
  ['a flick back', 20, 400, 0],
  ['a movement across two screens', -2000, 900, 2],
])('%s on the second page leads to page %i', (_, travel, ms, page) => {
  expect(getPageAfterSwipe(1, 3, travel, ms)).toBe(page)
})

it('stays on the first and last page', () => {
  // With no pages at all the result is still 0, not -1.
  expect([getPageAfterSwipe(0, 3, 300, 100), getPageAfterSwipe(2, 3, -300, 100), getPageAfterSwipe(0, 1, -300, 100), getPageAfterSwipe(0, 0, -300, 100)]).toEqual([0, 2, 0, 0])
})

// Both limits are exclusive: sideways must exceed 50 px, and down must stay below 30.
it.each([
  [60, 20, true],
  [-51, -29, true],
  [50, 0, false],
  [60, 40, false],
])('treats a movement of %i px sideways and %i px down as a horizontal swipe: %s', (x, y, swipe) => {
  expect(isHorizontalSwipe(x, y)).toBe(swipe)
})
