/*
 * Checks that separators are dropped, while any other unexpected character empties the whole
 * result instead of being cut out.
 */
import { expect, it } from 'vitest'
import { toDialableNumber } from './phoneNumber'

it.each([
  ['0571-8888 6666', '057188886666'],
  ['+86 (138) 0013-8000', '+8613800138000'],
  ['**21*13800138000#', ''],
  ['13800138000#', ''],
  ['13800138000,1', ''],
  ['138+00138000', ''],
  ['电话', ''],
  ['', ''],
])('extracts from %s the number %s', (text, number) => {
  expect(toDialableNumber(text)).toBe(number)
})
