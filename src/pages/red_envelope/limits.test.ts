import { expect, it } from 'vitest'
import { LUCKY, NORMAL } from '@/wire/redPacket'
import { amountIn, breachIn, objection, totalOf } from './limits'

const typed = (kind: number, count: string, amount: string, members = 600) => ({ kind, count, amount, members })

it.each([
  [typed(LUCKY, '9', '10', 8), '红包个数不可超过8个', '红包个数不可超过8个'],
  [typed(LUCKY, '501', '10'), '红包个数不可超过500个', '红包个数不可超过500个'],
  [typed(LUCKY, '500', '10000'), undefined, ''],
  [typed(LUCKY, '100', '10000.01'), '单次总额不可超过10000个', '单次总额不可超过10000个'],
  [typed(NORMAL, '3', '200'), undefined, ''],
  [typed(NORMAL, '3', '200.01'), '单个红包额度不可超过200个', '单个红包额度不可超过200个'],
  [typed(LUCKY, '100', '0.99'), '单个红包额度不可低于0.01个', '单个红包额度不可低于0.01个'],
  [typed(LUCKY, '3', ''), '单个红包额度不可低于0.01个', '请输入红包工分'],
  [typed(LUCKY, '', '5'), '单个红包额度不可超过200个', '请输入红包个数'],
])('%o', (given, warning, refusal) => {
  expect([breachIn(given)?.text, objection(given)]).toEqual([warning, refusal])
})

it.each([['1.005', '1.005', '1.00'], ['1.2.3', '1.2', '1.2'], ['a7x', '7', '7']])('reads %s as an amount', (text, lucky, normal) => {
  expect([amountIn(text, LUCKY), amountIn(text, NORMAL)]).toEqual([lucky, normal])
})

it('counts exactly', () => {
  expect([totalOf(typed(LUCKY, '2', '1.005')), totalOf(typed(NORMAL, '3', '0.07')), totalOf(typed(LUCKY, '1', ''))]).toEqual(['1.01', '0.21', '0.00'])
})
