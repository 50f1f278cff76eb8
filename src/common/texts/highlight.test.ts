/*
 * Checks how texts are split at a keyword, with matches shown in brackets, and how excerpts are
 * cut.
 */
import { expect, it } from 'vitest'
import { excerptAroundKeyword, splitByKeyword } from './highlight'

it.each([
  ['Tom and Tom', 'tom', '[Tom] and [Tom]'],
  ['100% a_b', '%', '100[%] a_b'],
  ['a.b', '.', 'a[.]b'],
  ['aaa', 'aa', '[aa]a'],
  ['你好', '好吗', '你好'],
  ['İstanbul', 'tan', 'İs[tan]bul'],
  ['你好', '', '你好'],
])('highlights in %s the keyword %s', (text, keyword, expected) => {
  expect(splitByKeyword(text, keyword).map(piece => piece.found ? `[${piece.text}]` : piece.text).join('')).toBe(expected)
})

it('shows the part of a long text with the match', () => {
  // The match is at 10000, so the excerpt starts at 9994: six characters, 找到 and 112 times "x"
  // make 120.
  expect(excerptAroundKeyword(`${'很长'.repeat(5000)}找到${'x'.repeat(5000)}`, '找到')).toMatch(/^…(?:很长){3}找到x{1,120}$/)
  expect(excerptAroundKeyword('就在这里', '这里')).toBe('就在这里')
})
