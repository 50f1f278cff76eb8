import { expect, it } from 'vitest'
import { parseMobileNumber } from './parseMobileNumber'

it.each([
  ['13800138000', '13800138000'],
  ['+8613800138000', '13800138000'],
  ['86013800138000', '13800138000'],
  ['138 0013 8000', '13800138000'],
  ['1380013800', undefined],
  ['23800138000', undefined],
  ['13800138000x', undefined],
  ['+85213800138000', undefined],
])('reads %s as %s', (typed, number) => {
  expect(parseMobileNumber(typed)).toBe(number)
})
