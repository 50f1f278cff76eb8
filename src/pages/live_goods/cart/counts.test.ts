/*
 * Checks that quick quantity changes are sent one after another, and that a failure is reported
 * and undone.
 */
import type { InCart } from '@/wire/shop'
import { expect, it, vi } from 'vitest'
import { changeQuantity } from '@/features/shop/cart'
import { useCounts } from './counts'

vi.mock('@/features/shop/cart')

it('tells whether the shop has taken what the buyer chose', async () => {
  const counts = useCounts()
  const line = { cartId: 1, quantity: 2 } as InCart
  expect(await counts.settled()).toBe(true)
  counts.recount(line, 3)
  counts.recount(line, 5)
  // The count is read before the wait, because the chosen number is dropped once saved.
  expect([counts.countOf(line), await counts.settled()]).toEqual([5, true])
  expect(vi.mocked(changeQuantity).mock.calls.map(([, quantity]) => quantity)).toEqual([3, 5])
  vi.mocked(changeQuantity).mockRejectedValueOnce(Object.assign(new Error('lost'), { name: 'ApiError' }))
  counts.recount(line, 7)
  // After the failure the count falls back to the line's own quantity, 2.
  expect([await counts.settled(), counts.countOf(line)]).toEqual([false, 2])
})
