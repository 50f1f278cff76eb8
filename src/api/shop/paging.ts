import type { ShopEnvelope } from './client'
import type { CountedPage, PageRequest } from '@/frame/pager'
import type { ShopPage } from '@/wire/shop'

/** Converts the app's page request to the shop's field names. */
export const toShopPageParams = ({ pageNum, pageSize }: PageRequest) => ({ page: pageNum, size: pageSize })

export const toCountedPage = async <T>(reply: Promise<ShopEnvelope<ShopPage<T>>>): Promise<CountedPage<T>> => {
  const { data: { records, total } } = await reply
  return { content: records, totalElements: total }
}
