/*
 * Checks rating and acceptance side by side, because they follow different rules.
 */
import { expect, it } from 'vitest'
import { isAcceptablePassword, ratePasswordStrength } from './passwordStrength'

// "Ab!" rates 3 for its three character classes, yet is refused: it has no digit and fewer than 8
// characters.
it.each([
  ['abcdefgh', 1, false],
  ['12345678', 1, false],
  ['-1234567.5', 1, false],
  ['abcd1234', 2, true],
  ['abc1234', 2, false],
  ['Abcd1234', 3, true],
  ['Ab!', 3, false],
  ['ab1!中文字符', 3, true],
  ['abc!', undefined, false],
] as const)('judges %j', (text, level, good) => {
  expect(ratePasswordStrength(text)).toBe(level)
  expect(isAcceptablePassword(text)).toBe(good)
})

it('keeps the previous level for texts without a clear level', () => {
  expect(ratePasswordStrength('abc!', 2)).toBe(2)
})
