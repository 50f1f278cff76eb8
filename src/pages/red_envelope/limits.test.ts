import { expect, it } from 'vitest'
import { EQUAL_SHARES, RANDOM_SHARES } from '@/wire/redPacket'
import { calculateRedPacketTotal, cleanAmount, findExceededLimit, findValidationError } from './limits'

const typed = (kind: number, count: string, amount: string, members = 600) => ({ kind, count, amount, members })

it.each([
  [typed(RANDOM_SHARES, '9', '10', 8), '红包个数不可超过8个', '红包个数不可超过8个'],
  [typed(RANDOM_SHARES, '501', '10'), '红包个数不可超过500个', '红包个数不可超过500个'],
  [typed(RANDOM_SHARES, '500', '10000'), undefined, ''],
  [typed(RANDOM_SHARES, '100', '10000.01'), '单次总额不可超过10000个', '单次总额不可超过10000个'],
  [typed(EQUAL_SHARES, '3', '200'), undefined, ''],
  [typed(EQUAL_SHARES, '3', '200.01'), '单个红包额度不可超过200个', '单个红包额度不可超过200个'],
  [typed(RANDOM_SHARES, '100', '0.99'), '单个红包额度不可低于0.01个', '单个红包额度不可低于0.01个'],
  [typed(RANDOM_SHARES, '3', ''), '单个红包额度不可低于0.01个', '请输入红包工分'],
  [typed(RANDOM_SHARES, '', '5'), '单个红包额度不可超过200个', '请输入红包个数'],
])('%o', (given, warning, refusal) => {
  expect([findExceededLimit(given)?.text, findValidationError(given)]).toEqual([warning, refusal])
})

it.each([['1.005', '1.005', '1.00'], ['1.2.3', '1.2', '1.2'], ['a7x', '7', '7']])('reads %s as an amount', (text, lucky, normal) => {
  expect([cleanAmount(text, RANDOM_SHARES), cleanAmount(text, EQUAL_SHARES)]).toEqual([lucky, normal])
})

it('calculates exactly', () => {
  expect([calculateRedPacketTotal(typed(RANDOM_SHARES, '2', '1.005')), calculateRedPacketTotal(typed(EQUAL_SHARES, '3', '0.07')), calculateRedPacketTotal(typed(RANDOM_SHARES, '1', ''))]).toEqual(['1.01', '0.21', '0.00'])
})
