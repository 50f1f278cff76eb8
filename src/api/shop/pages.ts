import type { ShopEnvelope } from './client'
import type { CountedPage, PageRequest } from '@/frame/pager'
import type { ShopPage } from '@/wire/shop'

/** The shop counts pages and names them in its own way; lists of the app take them so. */
export const asked = ({ pageNum, pageSize }: PageRequest) => ({ page: pageNum, size: pageSize })

export const counted = async <T>(reply: Promise<ShopEnvelope<ShopPage<T>>>): Promise<CountedPage<T>> => {
  const { data: { records, total } } = await reply
  return { content: records, totalElements: total }
}
