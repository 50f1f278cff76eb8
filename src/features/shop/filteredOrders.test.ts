/*
 * Checks that an order list loaded page by page ends up with exactly the server's orders, in the
 * same sequence, even when loads overlap or orders vanish midway. The loader runs inside the pager
 * against a fake server, whose answers depend on `orders` and whose timing depends on `isSlow`.
 */
import type { ShopOrder } from '@/wire/shop'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePager } from '@/frame/pager'
import { createOrderListLoader, ORDERS_PER_PAGE } from './filteredOrders'

/** The server's orders, and requests that haven't been answered yet */
let orders: { orderId: number }[] = []
const waiting: (() => void)[] = []
let isSlow = false

vi.mock('@/api/shop/order', () => ({
  async orderList({ pageNum, pageSize }: { pageNum: number, pageSize: number }) {
    if (isSlow)
      await new Promise<void>(answer => waiting.push(answer))
    return { content: orders.slice((pageNum - 1) * pageSize, pageNum * pageSize), totalElements: orders.length }
  },
}))

const all = (pager: ReturnType<typeof usePager<ShopOrder>>) => pager.items.value.map(({ orderId }) => orderId)

function open(fits: (order: ShopOrder) => boolean = () => true) {
  const load = createOrderListLoader(1, fits)
  // `usePager` gets its own effect scope because no component surrounds it here.
  return effectScope().run(() => usePager<ShopOrder>(request => load(request, ''), { pageSize: ORDERS_PER_PAGE, key: ({ orderId }) => orderId }))!
}

beforeEach(() => {
  isSlow = false
  waiting.length = 0
  orders = Array.from({ length: 45 }, (_, at) => ({ orderId: 45 - at, productName: '', shopName: '', orderSn: '' }))
})

it('shows every order, even if the list was reloaded while the first page was loading', async () => {
  isSlow = true
  const list = open()
  const starts = [list.restart(), list.restart()]
  waiting.splice(0).forEach(answer => answer())
  // Later requests are answered without waiting, so the loop below has nothing to release.
  isSlow = false
  waiting.splice(0).forEach(answer => answer())
  await Promise.all(starts)
  while (!list.isComplete.value)
    await list.loadMore()
  expect(all(list)).toEqual(orders.map(({ orderId }) => orderId))
})

it('shows orders that moved up when others were deleted, and each only once', async () => {
  // Of the first ten orders, 45 to 36, only six fit, so the loader reads a second server page to
  // fill one of its own.
  const list = open(({ orderId }) => orderId % 3 > 0)
  await list.restart()
  await list.loadMore()
  const gone = list.items.value.slice(0, 7)
  gone.forEach(list.remove)
  // The deletions move 5, 4, 2 and 1 from the server's fifth page to its fourth.
  orders = orders.filter(one => !gone.some(({ orderId }) => orderId === one.orderId))
  while (!list.isComplete.value)
    await list.loadMore()
  expect(all(list)).toEqual(orders.map(({ orderId }) => orderId).filter(id => id % 3 > 0))
})
