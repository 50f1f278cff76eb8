import { expect, it } from 'vitest'
import { isGoodPassword, passwordLevel } from './passwordStrength'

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
  expect(passwordLevel(text)).toBe(level)
  expect(isGoodPassword(text)).toBe(good)
})

it('keeps the previous level for texts without a clear level', () => {
  expect(passwordLevel('abc!', 2)).toBe(2)
})
