/*
 * Checks the estimate of screen lines, in which breaks count in addition to the characters.
 */
import { expect, it } from 'vitest'
import { textFitsOneScreen } from './textLimit'

it('accepts a text that fits on one screen', () => {
  expect(textFitsOneScreen('字'.repeat(210))).toBe(true)
  // 15 breaks plus 30 / 12 = 2.5, rounded up to 3, make exactly 18.
  expect(textFitsOneScreen('字'.repeat(15) + '\n'.repeat(15))).toBe(true)
  expect(textFitsOneScreen('字'.repeat(14) + '\r\n'.repeat(16))).toBe(false)
})
