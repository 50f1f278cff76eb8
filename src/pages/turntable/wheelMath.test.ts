import { expect, it } from 'vitest'
import { calculateFinalAngle, formatTimeLeft } from './wheelMath'

it.each([[179_999_000, '49:59:59'], [500, '00:00:01'], [-5, '00:00:00']])('formats %d ms as remaining time', (ms, text) => {
  expect(formatTimeLeft(ms)).toBe(text)
})

it('stops the wheel at the prize, for any number of prizes and any random offset', () => {
  for (const count of [3, 8, 9, 12]) {
    for (const luck of [0, 0.5, 0.999]) {
      for (const [spins, at] of [[0, 0], [1, count - 1], [2, 2]]) {
        // The centre of a sector is half a sector before its end; the pointer is at the top.
        const middle = (at - 0.5) * 360 / count + calculateFinalAngle(at, count, spins, 4, () => luck)
        const beside = ((middle + 180) % 360 + 360) % 360 - 180
        expect(Math.abs(beside)).toBeLessThan(180 / count - 1)
        expect(Math.abs(beside)).toBeGreaterThan(0.5)
      }
    }
  }
})
