import { expect, it } from 'vitest'
import { fitsOneScreen } from './textLimit'

it('accepts a text that fits on one screen', () => {
  expect(fitsOneScreen('字'.repeat(210))).toBe(true)
  expect(fitsOneScreen('字'.repeat(15) + '\n'.repeat(15))).toBe(true)
  expect(fitsOneScreen('字'.repeat(14) + '\r\n'.repeat(16))).toBe(false)
})
