import type { OrderTab } from '@/api/shop/order'
import type { CountedPage, PageRequest } from '@/frame/pager'
import type { ShopOrder } from '@/wire/shop'
import { orderList } from '@/api/shop/order'

const SIZE = 10

const holds = (word: string) => ({ productName, shopName, orderSn }: ShopOrder) => `${productName} ${shopName} ${orderSn}`.toLowerCase().includes(word.toLowerCase())

/**
 * Orders of a tab that fit. Not every server narrows its lists: what it sends too much is left out here, and pages are
 * asked for until there is something to show.
 */
export function ordersThat(type: OrderTab, fits: (order: ShopOrder) => boolean) {
  let next = 1
  return async ({ pageNum }: PageRequest, keyword: string): Promise<CountedPage<ShopOrder>> => {
    if (pageNum === 1)
      next = 1
    const content: ShopOrder[] = []
    for (let more = true; more;) {
      const { content: found = [], totalElements } = await orderList({ pageNum: next, pageSize: SIZE }, type, keyword || undefined)
      const isLast = !found.length || next * SIZE >= totalElements
      next++
      content.push(...found.filter(order => fits(order) && holds(keyword)(order)))
      if (isLast)
        return { content, totalElements: 0 }
      more = content.length < SIZE
    }
    return { content, totalElements: Infinity }
  }
}
