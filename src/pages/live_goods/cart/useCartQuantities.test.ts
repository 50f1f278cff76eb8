/*
 * Runs the cart's quantity state against a mocked shop call, covering an idle cart, overlapping
 * changes and a failed save.
 */
import type { CartItemWithShop } from '@/wire/shop'
import { expect, it, vi } from 'vitest'
import { changeCartQuantity } from '@/features/shop/cart'
import { useCartQuantities } from './useCartQuantities'

vi.mock('@/features/shop/cart')

it('reports whether the shop has saved every selected quantity', async () => {
  const counts = useCartQuantities()
  const line = { cartId: 1, quantity: 2 } as CartItemWithShop
  // With nothing being saved there is nothing to wait for, which counts as success.
  expect(await counts.waitUntilSaved()).toBe(true)
  counts.setQuantity(line, 3)
  counts.setQuantity(line, 5)
  expect([counts.quantityOf(line), await counts.waitUntilSaved()]).toEqual([5, true])
  // 3 is sent at once; 5 arrives during that request, so the same loop sends it next.
  expect(vi.mocked(changeCartQuantity).mock.calls.map(([, quantity]) => quantity)).toEqual([3, 5])
  vi.mocked(changeCartQuantity).mockRejectedValueOnce(Object.assign(new Error('lost'), { name: 'ApiError' }))
  counts.setQuantity(line, 7)
  expect([await counts.waitUntilSaved(), counts.quantityOf(line)]).toEqual([false, 2])
})
