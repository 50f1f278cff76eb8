/*
 * Checks the shop's pure helpers for choosing a variant, adding and formatting prices, and
 * formatting review ages, using small literal inputs and a fixed current time, so no server or
 * clock is involved.
 */
import { expect, it } from 'vitest'
import { findVariant, initialVariantValues, selectedValueTexts } from './chooseVariant'
import { formatPrice, formatShortCount, orderPriceWithShipping } from './prices'
import { formatReviewAge } from './reviewMedia'

const sku = (skuId: number, ...specValues: number[]) => ({ skuId, specValues, price: '1', scorePrice: '0', picUrl: '' })
const value = (valueId: number, value: string) => ({ valueId, value, picUrl: '', remark: '' })

it('finds the variant with the selected values, or none if it doesn\'t exist', () => {
  const offer = {
    specs: [{ name: '颜色', values: [value(1, '红'), value(12, '蓝')] }, { name: '尺码', values: [value(2, 'S'), value(3, 'M')] }],
    skus: [sku(5, 1, 2), sku(6, 12, 3), sku(7, 12, 3)],
  }
  expect(initialVariantValues(offer, 6)).toEqual([12, 3])
  expect(initialVariantValues(offer, 99)).toEqual([1, 2])
  // Variants 6 and 7 have the same values; the later one is expected.
  expect(findVariant(offer, [12, 3])?.skuId).toBe(7)
  expect(findVariant(offer, [1, 3])).toBeUndefined()
  expect(selectedValueTexts(offer, [12, 3])).toEqual(['蓝', 'M'])
  // A product without specs still has one variant, found with an empty selection.
  expect(findVariant({ specs: [], skus: [sku(8)] }, [])?.skuId).toBe(8)
})

it('adds up prices exactly, including shipping', () => {
  // Adding these as floating-point numbers would give 0.30000000000000004.
  expect(orderPriceWithShipping({ totalAmount: '0.1', scorePrice: '200', shippingFee: '0.2' })).toEqual({ cash: '0.3', points: '200' })
  expect([formatPrice({ cash: '0', points: '200' }), formatPrice({ cash: '30', points: '200' }), formatPrice({ cash: '0', points: '0' })]).toEqual(['200工分', '¥30 + 200工分', '¥0'])
  // 10,999 gives floor(10.999) / 10 = 1, so no decimal is shown.
  expect([9999, 10_000, 10_999, 12_345].map(formatShortCount)).toEqual(['9999', '1万', '1万', '1.2万'])
})

const HOUR = 3600_000
// A time in the future gives negative seconds and so an empty text. 364 days is still under the
// 365-day year, and floor(364 / 30) gives 12 months.
it.each([[0.5, ''], [-1, ''], [5, '今天'], [3 * 24, '3天前'], [45 * 24, '1个月前'], [364 * 24, '12个月前'], [400 * 24, '1年前']])('formats an age of %d hours', (hours, words) => {
  expect(formatReviewAge(1e12 - hours * HOUR, 1e12)).toBe(words)
})
