/*
 * Checks the cart's functions against a fake server that keeps its lines in memory and holds back
 * each list response until a test releases it. That lets a removal overtake a load still under
 * way.
 */
import type { CartItem, CartItemWithShop } from '@/wire/shop'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useShop } from '@/store/shop'
import { groupByShop, refreshCart, removeCartItems } from './cart'

let lines = [1, 2, 3].map(cartId => ({ cartId, status: 1 }) as CartItem)
const waiting: (() => void)[] = []

vi.mock('@/api/shop/cart', () => ({
  async cartList() {
    // Read before the wait, so a late response shows the cart as it was when requested.
    const data = { data: [['shop1', lines]], total: lines.length }
    await new Promise<void>(answer => waiting.push(answer))
    return { data }
  },
  async cartRemoveItem(ids: number[]) {
    lines = lines.filter(({ cartId }) => !ids.includes(cartId))
  },
}))

it('doesn\'t restore items that were removed while the cart was loading', async () => {
  setActivePinia(createPinia())
  const ids = () => useShop().cart.map(({ cartId }) => cartId)
  const first = refreshCart()
  waiting.shift()!()
  await first
  expect(ids()).toEqual([1, 2, 3])

  const late = refreshCart()
  lines = [...lines, { cartId: 4, status: 1 } as CartItem]
  // `late` holds 1, 2 and 3 and is still unanswered, so this queues another request, which sees 1,
  // 3 and 4.
  await removeCartItems([2])
  expect(ids()).toEqual([1, 3])
  waiting.shift()!()
  await late
  expect(ids()).toEqual([1, 3])
  // Items added meanwhile must still appear.
  waiting.shift()!()
  await vi.waitFor(() => expect(ids()).toEqual([1, 3, 4]))
})

it('separates two shops with the same name', () => {
  const line = (cartId: number, shop: string) => ({ cartId, shop, shopTitle: '小店' }) as CartItemWithShop
  // Item 2 stands between 1 and 3 without splitting their group.
  expect(groupByShop([line(1, 'shop1'), line(2, 'shop2'), line(3, 'shop1')]).map(own => own.map(({ cartId }) => cartId))).toEqual([[1, 3], [2]])
})
