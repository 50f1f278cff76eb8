import type { OrderTab } from '@/api/shop/order'
import type { CountedPage, PageRequest } from '@/frame/pager'
import type { ShopOrder } from '@/wire/shop'
import { orderList } from '@/api/shop/order'
import { byCursor } from '@/frame/cursor'

export const PAGE_OF_ORDERS = 10

const holds = (word: string) => ({ productName, shopName, orderSn }: ShopOrder) => `${productName} ${shopName} ${orderSn}`.toLowerCase().includes(word.toLowerCase())

/**
 * Orders of a tab that fit. Not every server narrows its lists: what it sends too much is left out here, and pages are
 * asked for until there is something to show.
 */
export function ordersThat(type: OrderTab, fits: (order: ShopOrder) => boolean) {
  const pageAt = byCursor(async (from: number = 1, keyword: string) => {
    const page: Required<CountedPage<ShopOrder>> = { content: [], totalElements: Infinity }
    let next = from
    while (page.content.length < PAGE_OF_ORDERS && page.totalElements) {
      const { content = [], totalElements } = await orderList({ pageNum: next, pageSize: PAGE_OF_ORDERS }, type, keyword || undefined)
      page.content.push(...content.filter(order => fits(order) && holds(keyword)(order)))
      if (!content.length || next * PAGE_OF_ORDERS >= totalElements)
        page.totalElements = 0
      next++
    }
    return { page, next }
  })
  return ({ pageNum }: PageRequest, keyword: string): Promise<CountedPage<ShopOrder>> => pageAt(pageNum, keyword)
}
