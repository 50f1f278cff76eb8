import type { PageRequest } from '@/frame/pager'
import { liveGoodsPage, product, shopPage } from '@/wire/shop'
import { shop } from './client'
import { asked, counted } from './pages'

/** 1: in the anchor's order, 2: by sales, 3: by buyers, 4: by interest */
export type LiveGoodsOrder = 1 | 2 | 3 | 4

/** What the user shows in his broadcasts */
export const liveGoodsList = (type: LiveGoodsOrder) => shop({ url: '/api/live/goods/list', method: 'post', data: { type }, reads: liveGoodsPage })
export const liveGoodsAdd = (productIds: number[]) => shop({ url: '/api/live/goods/add', method: 'post', data: { productIds } })
export const liveGoodsExplain = (productId: number) => shop({ url: '/api/live/goods/explain', method: 'post', data: { productId } })
export const liveGoodsCancel = () => shop({ url: '/api/live/goods/cancel', method: 'post' })
export const liveGoodsRemove = (productId: number) => shop({ url: '/api/live/goods/remove', method: 'post', data: { productId } })
export const liveGoodsRecent = (request: PageRequest) => counted(shop({ url: '/api/live/goods/recent', params: asked(request), reads: shopPage(product) }))
