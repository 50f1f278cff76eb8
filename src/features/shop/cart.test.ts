import type { CartItem, InCart } from '@/wire/shop'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useShop } from '@/store/shop'
import { byShop, loadCart, removeLines } from './cart'

let lines = [1, 2, 3].map(cartId => ({ cartId, status: 1 }) as CartItem)
const waiting: (() => void)[] = []

vi.mock('@/api/shop/cart', () => ({
  async cartList() {
    const data = { data: [['shop1', lines]], total: lines.length }
    await new Promise<void>(answer => waiting.push(answer))
    return { data }
  },
  async cartRemoveItem(ids: number[]) {
    lines = lines.filter(({ cartId }) => !ids.includes(cartId))
  },
}))

it('brings back nothing that was put out of the cart while it was asked for', async () => {
  setActivePinia(createPinia())
  const ids = () => useShop().cart.map(({ cartId }) => cartId)
  const first = loadCart()
  waiting.shift()!()
  await first
  expect(ids()).toEqual([1, 2, 3])

  const late = loadCart()
  lines = [...lines, { cartId: 4, status: 1 } as CartItem]
  await removeLines([2])
  expect(ids()).toEqual([1, 3])
  waiting.shift()!()
  await late
  expect(ids()).toEqual([1, 3])
  // What came into it meanwhile is there all the same.
  waiting.shift()!()
  await vi.waitFor(() => expect(ids()).toEqual([1, 3, 4]))
})

it('keeps two shops of one name apart', () => {
  const line = (cartId: number, shop: string) => ({ cartId, shop, shopTitle: '小店' }) as InCart
  expect(byShop([line(1, 'shop1'), line(2, 'shop2'), line(3, 'shop1')]).map(own => own.map(({ cartId }) => cartId))).toEqual([[1, 3], [2]])
})
