/*
 * Replays calls at given times on a fake clock and compares which of them ran.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { debounce, throttle } from './throttle'

beforeEach(() => {
  vi.useFakeTimers({ now: 1e12 })
  return () => vi.useRealTimers()
})

/**
 * `at` holds ascending times in ms from the start; each call passes its own time as its name.
 */
function ran(wrap: (work: (name: string) => void) => (name: string) => void, at: number[]): string[] {
  const names: string[] = []
  const call = wrap(name => names.push(name))
  let now = 0
  for (const time of at) {
    vi.advanceTimersByTime(time - now)
    now = time
    call(`${time}`)
  }
  // Lets a run that is still waiting in mode 2 happen before the result is read.
  vi.runAllTimers()
  return names
}

it('throttles at the beginning or at the end of the interval', () => {
  expect(ran(work => throttle(work, 1000), [0, 1000, 1001])).toEqual(['0', '1001'])
  expect(ran(work => throttle(work, 1000, 2), [0, 500, 1500])).toEqual(['0', '1500'])
})

// The call at 3000 extends the series to 5000, so 5100 starts a new one.
it('runs once for a series of taps', () => {
  expect(ran(work => debounce(work, 2000), [0, 1500, 3000, 5100])).toEqual(['0', '5100'])
})
