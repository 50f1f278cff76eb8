import type { PageRequest } from '@/frame/pager'
import { createShopPageSchema, liveGoodsPage, product } from '@/wire/shop'
import { shop } from './client'
import { toCountedPage, toShopPageParams } from './paging'

/** How the products are sorted. 1: as in the anchor's list, 2: by sales, 3: by conversion rate, 4: by popularity */
export type LiveGoodsSorting = 1 | 2 | 3 | 4

/** Fetches the products that the user sells in broadcasts, and their total sales. */
export const getOwnLiveGoods = (type: LiveGoodsSorting) => shop({ url: '/api/live/goods/list', method: 'post', data: { type }, reads: liveGoodsPage })
export const addLiveGoods = (productIds: number[]) => shop({ url: '/api/live/goods/add', method: 'post', data: { productIds } })
export const startExplainingGoods = (productId: number) => shop({ url: '/api/live/goods/explain', method: 'post', data: { productId } })
export const stopExplainingGoods = () => shop({ url: '/api/live/goods/cancel', method: 'post' })
export const removeLiveGoods = (productId: number) => shop({ url: '/api/live/goods/remove', method: 'post', data: { productId } })
/** Fetches the products that the user sells in broadcasts or has sold there before, to add them again. */
export const getOwnRecentLiveGoods = (request: PageRequest) => toCountedPage(shop({ url: '/api/live/goods/recent', params: toShopPageParams(request), reads: createShopPageSchema(product) }))
