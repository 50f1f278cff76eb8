import type { PageRequest } from '@/frame/pager'
import { liveGoodsPage, product, shopPage } from '@/wire/shop'
import { set, shop } from './client'
import { asked, counted } from './pages'

/** 1: in the anchor's order, 2: by sales, 3: by buyers, 4: by interest */
export type LiveGoodsOrder = 1 | 2 | 3 | 4

/** What the user shows in his broadcasts */
export const liveGoodsList = (type: LiveGoodsOrder) => shop({ url: '/api/live/goods/list', method: 'post', data: { type }, reads: liveGoodsPage })
export const liveGoodsAdd = (productIds: number[]) => set('/api/live/goods/add', { productIds })
export const liveGoodsExplain = (productId: number) => set('/api/live/goods/explain', { productId })
export const liveGoodsCancel = () => set('/api/live/goods/cancel', {})
export const liveGoodsRemove = (productId: number) => set('/api/live/goods/remove', { productId })
export const liveGoodsRecent = (request: PageRequest) => counted(shop({ url: '/api/live/goods/recent', params: asked(request), reads: shopPage(product) }))
