import type { PageRequest } from '@/frame/pager'
import { liveGoodsPage, product, shopPage } from '@/wire/shop'
import { shop } from './client'
import { toCountedPage, toShopPage } from './paging'

/** 1: as arranged by the anchor, 2: by sales, 3: by number of buyers, 4: by popularity */
export type LiveGoodsSorting = 1 | 2 | 3 | 4

/** The products that the user sells in broadcasts */
export const liveGoodsList = (type: LiveGoodsSorting) => shop({ url: '/api/live/goods/list', method: 'post', data: { type }, reads: liveGoodsPage })
export const liveGoodsAdd = (productIds: number[]) => shop({ url: '/api/live/goods/add', method: 'post', data: { productIds } })
export const startExplainingGoods = (productId: number) => shop({ url: '/api/live/goods/explain', method: 'post', data: { productId } })
export const stopExplainingGoods = () => shop({ url: '/api/live/goods/cancel', method: 'post' })
export const liveGoodsRemove = (productId: number) => shop({ url: '/api/live/goods/remove', method: 'post', data: { productId } })
export const liveGoodsRecent = (request: PageRequest) => toCountedPage(shop({ url: '/api/live/goods/recent', params: toShopPage(request), reads: shopPage(product) }))
