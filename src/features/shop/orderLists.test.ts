/*
 * Drives the pager with `ordersThat` over a fake server and compares the ids it gathered with
 * those the server still has. One test lets two restarts overlap, the other deletes orders between
 * pages; both then load until the list has ended.
 */
import type { ShopOrder } from '@/wire/shop'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePager } from '@/frame/pager'
import { ordersThat, PAGE_OF_ORDERS } from './orderLists'

/** What the shop has, and questions that it still has to answer */
let orders: { orderId: number }[] = []
const waiting: (() => void)[] = []
let isSlow = false

vi.mock('@/api/shop/order', () => ({
  async orderList({ pageNum, pageSize }: { pageNum: number, pageSize: number }) {
    // Waits before `orders` is read, so a held response shows what the shop has when it's
    // released.
    if (isSlow)
      await new Promise<void>(answer => waiting.push(answer))
    // Page 5 of 45 orders covers places 40 to 44 and so holds only five.
    return { content: orders.slice((pageNum - 1) * pageSize, pageNum * pageSize), totalElements: orders.length }
  },
}))

const all = (pager: ReturnType<typeof usePager<ShopOrder>>) => pager.items.value.map(({ orderId }) => orderId)

function open(fits: (order: ShopOrder) => boolean = () => true) {
  const load = ordersThat(1, fits)
  return effectScope().run(() => usePager<ShopOrder>(request => load(request, ''), { pageSize: PAGE_OF_ORDERS, key: ({ orderId }) => orderId }))!
}

beforeEach(() => {
  isSlow = false
  waiting.length = 0
  orders = Array.from({ length: 45 }, (_, at) => ({ orderId: 45 - at, productName: '', shopName: '', orderSn: '' }))
})

it('shows every order, though the list was begun anew while the first page was on its way', async () => {
  isSlow = true
  const list = open()
  const starts = [list.restart(), list.restart()]
  // `splice(0)` empties the queue while taking the requests, so none is answered twice.
  waiting.splice(0).forEach(answer => answer())
  isSlow = false
  waiting.splice(0).forEach(answer => answer())
  await Promise.all(starts)
  while (!list.ended.value)
    await list.more()
  expect(all(list)).toEqual(orders.map(({ orderId }) => orderId))
})

it('shows those that have moved up when some were deleted, and each once where few fit', async () => {
  const list = open(({ orderId }) => orderId % 3 > 0)
  await list.restart()
  await list.more()
  const gone = list.items.value.slice(0, 7)
  gone.forEach(list.remove)
  // With seven gone, 38 orders make four pages: reading on at the fifth would miss 5, 4, 2 and 1.
  orders = orders.filter(one => !gone.some(({ orderId }) => orderId === one.orderId))
  while (!list.ended.value)
    await list.more()
  expect(all(list)).toEqual(orders.map(({ orderId }) => orderId).filter(id => id % 3 > 0))
})
