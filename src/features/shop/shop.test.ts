import { expect, it } from 'vitest'
import { choiceOf, skuFor, wordsOf } from './choices'
import { inTenThousands, spoken, toPay } from './prices'
import { ageOf } from './reviews'

const sku = (skuId: number, ...specValues: number[]) => ({ skuId, specValues, price: '1', scorePrice: '0', picUrl: '' })
const value = (valueId: number, value: string) => ({ valueId, value, picUrl: '', remark: '' })

it('finds the goods of a choice, and none for one that isn\'t made', () => {
  const offer = {
    specs: [{ name: '颜色', values: [value(1, '红'), value(12, '蓝')] }, { name: '尺码', values: [value(2, 'S'), value(3, 'M')] }],
    skus: [sku(5, 1, 2), sku(6, 12, 3), sku(7, 12, 3)],
  }
  expect(choiceOf(offer, 6)).toEqual([12, 3])
  expect(choiceOf(offer, 99)).toEqual([1, 2])
  expect(skuFor(offer, [12, 3])?.skuId).toBe(7)
  expect(skuFor(offer, [1, 3])).toBeUndefined()
  expect(wordsOf(offer, [12, 3])).toEqual(['蓝', 'M'])
  expect(skuFor({ specs: [], skus: [sku(8)] }, [])?.skuId).toBe(8)
})

it('counts exactly, freight included', () => {
  expect(toPay({ totalAmount: '0.1', scorePrice: '200', shippingFee: '0.2' })).toEqual({ cash: '0.3', points: '200' })
  expect([spoken({ cash: '0', points: '200' }), spoken({ cash: '30', points: '200' }), spoken({ cash: '0', points: '0' })]).toEqual(['200工分', '¥30 + 200工分', '¥0'])
  expect([9999, 10_000, 10_999, 12_345].map(inTenThousands)).toEqual(['9999', '1万', '1万', '1.2万'])
})

const HOUR = 3600_000
it.each([[0.5, ''], [-1, ''], [5, '今天'], [3 * 24, '3天前'], [45 * 24, '1个月前'], [364 * 24, '12个月前'], [400 * 24, '1年前']])('says how long ago %d hours are', (hours, words) => {
  expect(ageOf(1e12 - hours * HOUR, 1e12)).toBe(words)
})
