import type { OrderTab } from '@/api/shop/order'
import type { CountedPage, PageRequest } from '@/frame/pager'
import type { ShopOrder } from '@/wire/shop'
import { orderList } from '@/api/shop/order'
import { createCursorPageLoader } from '@/frame/cursorPaging'

export const ORDERS_PER_PAGE = 10

const matchesKeyword = (word: string) => ({ productName, shopName, orderSn }: ShopOrder) => `${productName} ${shopName} ${orderSn}`.toLowerCase().includes(word.toLowerCase())

/**
 * Creates the function that loads the pages of an order list, with the orders that a tab shows. Not every server
 * filters its lists, so the orders are filtered here, too, and more are requested until a page is full.
 */
export function createOrderListLoader(type: OrderTab, isIncluded: (order: ShopOrder) => boolean) {
  const pageAt = createCursorPageLoader(async (from: number = 1, keyword: string) => {
    const page: Required<CountedPage<ShopOrder>> = { content: [], totalElements: Infinity }
    let next = from
    while (page.content.length < ORDERS_PER_PAGE && page.totalElements) {
      const { content = [], totalElements } = await orderList({ pageNum: next, pageSize: ORDERS_PER_PAGE }, type, keyword || undefined)
      page.content.push(...content.filter(order => isIncluded(order) && matchesKeyword(keyword)(order)))
      if (!content.length || next * ORDERS_PER_PAGE >= totalElements)
        page.totalElements = 0
      next++
    }
    return { page, next }
  })
  return ({ pageNum }: PageRequest, keyword: string): Promise<CountedPage<ShopOrder>> => pageAt(pageNum, keyword)
}
