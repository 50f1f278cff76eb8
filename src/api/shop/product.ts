/*
 * Fetches products, reviews and shops from the shop server, and changes which products the user
 * collects and which shops they follow. Each function describes one request and leaves validation,
 * error messages and rejection to `shop`. Requests that only change something pass no schema, so
 * their `data` is undefined. Most lists translate the paging in both directions:
 * `toShopPageParams` renames the fields of the request, and `toCountedPage` unwraps the response.
 */
import type { PageRequest } from '@/frame/pager'
import { flag, list } from '@/common/schema'
import { createShopPageSchema, followedShop, goodsDetail, goodsReview, ON_SALE, product, reviewType, shopInfo } from '@/wire/shop'
import { shop } from './client'
import { toCountedPage, toShopPageParams } from './paging'

/**
 * These fields go into the query under exactly these names, so renaming one changes the request.
 */
export interface ProductFilter {
  keyword?: string
  shopId?: number
  sortField?: string
  sortOrder?: 'asc' | 'desc'
}

/** Returns only products on sale, unless the filter changes that. */
export const productList = (request: PageRequest, filter: ProductFilter = {}, quiet = false) =>
  toCountedPage(shop({ url: '/api/product/product/list', params: { ...toShopPageParams(request), productStatus: ON_SALE, ...filter }, reads: createShopPageSchema(product), quiet }))

export const productDetail = (productId: number) => shop({ url: '/api/product/product/detail', params: { productId }, reads: goodsDetail })
/**
 * A failure shows no message but still rejects, so the caller has to handle it.
 */
export const productIsCollect = (productId: number) => shop({ url: '/api/product/product/isCollect', params: { productId }, reads: flag, quiet: true })
export const collectProductSave = (productId: number) => shop({ url: '/api/user/collectProduct/save', method: 'post', data: { productId } })
export const collectProductCancel = (productId: number) => shop({ url: '/api/user/collectProduct/cancel', method: 'post', data: { productId } })
export const collectProductList = (request: PageRequest) =>
  toCountedPage(shop({ url: '/api/user/collectProduct/list', params: toShopPageParams(request), reads: createShopPageSchema(product) }))

/**
 * Unlike the other paged lists here, this resolves with the shop's own envelope: the reviews are
 * in `data.records`, not in `content`. It sends no page number, only a size.
 */
export const listComment = (productId: number, size: number) => shop({ url: '/api/adminComment/listComment', params: { productId, size }, reads: createShopPageSchema(goodsReview), quiet: true })
export const commentType = (productId: number) => shop({ url: '/api/commentLabel/comment', params: { productId }, reads: list(reviewType) })

/** How reviews are sorted. 1: newest first, 2: most helpful first */
export type ReviewSorting = 1 | 2
/**
 * Page 2 of 10 reviews for product 5, with type 0 and sorting 1, is sent as productId 5, type 0,
 * sortType 1, page 2, size 10.
 */
export const commentList = (request: PageRequest, about: { productId: number, type: number, sortType: ReviewSorting }) =>
  toCountedPage(shop({ url: '/api/commentLabel/commentType', method: 'post', data: { ...about, ...toShopPageParams(request) }, reads: createShopPageSchema(goodsReview) }))

export const shopProductShopInfo = (shopId: number, quiet = false) => shop({ url: '/api/shop/shop/productShopInfo', method: 'post', data: { shopId }, reads: shopInfo, quiet })
export const shopIndexInfo = (shopId: number) => shop({ url: '/api/shop/shop/indexInfo', method: 'post', data: { shopId }, reads: shopInfo })
export const shopDetail = (shopId: number) => shop({ url: '/api/shop/shop/detail', params: { shopId }, reads: shopInfo })
/**
 * A rejection doesn't prove that nothing happened: if only the response got lost, the user follows
 * the shop already. The `follow` field from `shopIndexInfo` tells the actual state.
 */
export const fansFollow = (shopId: number) => shop({ url: '/api/shop/fans/follow', method: 'post', data: { shopId } })
export const fansUnFollow = (shopId: number) => shop({ url: '/api/shop/fans/unFollow', method: 'post', data: { shopId } })
export const fansFollowList = (request: PageRequest, keyword?: string) =>
  toCountedPage(shop({ url: '/api/shop/fans/followList', method: 'post', data: { ...toShopPageParams(request), keyword }, reads: createShopPageSchema(followedShop) }))
