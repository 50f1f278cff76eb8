import { expect, it } from 'vitest'
import { restingAngle, timeLeft } from './countdown'

it.each([[179_999_000, '49:59:59'], [500, '00:00:01'], [-5, '00:00:00']])('writes %d ms that are left', (ms, text) => {
  expect(timeLeft(ms)).toBe(text)
})

it('stops the wheel on the prize, however many there are and whatever luck says', () => {
  for (const count of [3, 8, 9, 12]) {
    for (const luck of [0, 0.5, 0.999]) {
      for (const [spins, at] of [[0, 0], [1, count - 1], [2, 2]]) {
        // The middle of a place stands half a place left of its border; the pointer is at the top.
        const middle = (at - 0.5) * 360 / count + restingAngle(at, count, spins, 4, () => luck)
        const beside = ((middle + 180) % 360 + 360) % 360 - 180
        expect(Math.abs(beside)).toBeLessThan(180 / count - 1)
        expect(Math.abs(beside)).toBeGreaterThan(0.5)
      }
    }
  }
})
