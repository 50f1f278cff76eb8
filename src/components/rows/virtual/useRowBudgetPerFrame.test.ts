/*
 * Drives the budget with a fake document timeline, where each `after` call is one frame of the
 * given length.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { useRowBudgetPerFrame } from './useRowBudgetPerFrame'

afterEach(() => vi.unstubAllGlobals())

it('renders fewer rows after a late frame, none after a very late one, and more again when frames are on time', () => {
  const timeline = { currentTime: 0 }
  vi.stubGlobal('document', { timeline })
  const pace = useRowBudgetPerFrame()
  const after = (took: number, wanted = 10) => {
    timeline.currentTime += took
    return pace(wanted)
  }
  // A gap over 500 ms leaves the budget at its initial 2.
  const usual = after(1000)
  expect(usual).toBeGreaterThan(1)
  expect(pace(10), 'a second time in the same frame').toBe(0)
  expect(after(50)).toBe(usual - 1)
  expect(after(100)).toBe(0)
  // The budget stayed at its minimum of 1 and grows to 1.1, which rounds down to 1.
  expect(after(17)).toBe(1)
  const later = Array.from({ length: 100 }, () => after(17)).at(-1)!
  expect(later).toBeGreaterThan(usual)
  expect(after(17, 1), 'never more than are wanted').toBe(1)
})
