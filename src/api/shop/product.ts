import type { PageRequest } from '@/frame/pager'
import { flag, list } from '@/common/read'
import { followedShop, goodsDetail, goodsReview, product, reviewType, shopInfo, shopPage } from '@/wire/shop'
import { shop } from './client'
import { asked, counted } from './pages'

/** What is on sale. A list that isn't asked for these shows everything. */
const ON_SALE = 1

export interface ProductFilter {
  keyword?: string
  shopId?: number
  sortField?: string
  sortOrder?: 'asc' | 'desc'
}

export const productList = (request: PageRequest, filter: ProductFilter = {}, quiet = false) =>
  counted(shop({ url: '/api/product/product/list', params: { ...asked(request), productStatus: ON_SALE, ...filter }, reads: shopPage(product), quiet }))

export const productDetail = (productId: number) => shop({ url: '/api/product/product/detail', params: { productId }, reads: goodsDetail })
export const productIsCollect = (productId: number) => shop({ url: '/api/product/product/isCollect', params: { productId }, reads: flag, quiet: true })
export const collectProductSave = (productId: number) => shop({ url: '/api/user/collectProduct/save', method: 'post', data: { productId } })
export const collectProductCancel = (productId: number) => shop({ url: '/api/user/collectProduct/cancel', method: 'post', data: { productId } })
export const collectProductList = (request: PageRequest) =>
  counted(shop({ url: '/api/user/collectProduct/list', params: asked(request), reads: shopPage(product) }))

export const listComment = (productId: number, size: number) => shop({ url: '/api/adminComment/listComment', params: { productId, size }, reads: shopPage(goodsReview), quiet: true })
export const commentType = (productId: number) => shop({ url: '/api/commentLabel/comment', params: { productId }, reads: list(reviewType) })

/** 1: the newest first, 2: what tells most */
export type ReviewOrder = 1 | 2
export const commentList = (request: PageRequest, about: { productId: number, type: number, sortType: ReviewOrder }) =>
  counted(shop({ url: '/api/commentLabel/commentType', method: 'post', data: { ...about, ...asked(request) }, reads: shopPage(goodsReview) }))

export const shopProductShopInfo = (shopId: number, quiet = false) => shop({ url: '/api/shop/shop/productShopInfo', method: 'post', data: { shopId }, reads: shopInfo, quiet })
export const shopIndexInfo = (shopId: number) => shop({ url: '/api/shop/shop/indexInfo', method: 'post', data: { shopId }, reads: shopInfo })
export const shopDetail = (shopId: number) => shop({ url: '/api/shop/shop/detail', params: { shopId }, reads: shopInfo })
export const fansFollow = (shopId: number) => shop({ url: '/api/shop/fans/follow', method: 'post', data: { shopId } })
export const fansUnFollow = (shopId: number) => shop({ url: '/api/shop/fans/unFollow', method: 'post', data: { shopId } })
export const fansFollowList = (request: PageRequest, keyword?: string) =>
  counted(shop({ url: '/api/shop/fans/followList', method: 'post', data: { ...asked(request), keyword }, reads: shopPage(followedShop) }))
