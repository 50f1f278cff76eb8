import type { RequestContext } from '../kernel'
import type { Goods, Shop } from '../world/shop/goods'
import type { ShopOrderRecord, StoredGoodsReview } from '../world/shop/orders'
import type { GoodsReview, Product, ShopInfo, ShopOrder, ShopPage } from '@/wire/shop'
import { multiplyAmount } from '@/common/amounts'
import { formatChinaTime } from '@/common/time/china'
import { ON_SALE } from '@/wire/shop'
import { avatarUrl, originOf } from '../files/urls'
import { nameOf } from '../world/people'
import { collectedGoods, goodsOf, shopFans, shops } from '../world/shop/goods'
import { afterSalesOf, goodsReviewsOf, ordersOfGoods, ordersOfShop } from '../world/shop/orders'
import { countsAsSold } from './orders'
import { toParcelTracking } from './parcels'

const MAX_PAGE_SIZE = 200

export function toRequestedShopPage<From, T>(all: readonly From[], { fields }: RequestContext, convert: (one: From) => T): ShopPage<T> {
  const size = Math.min(MAX_PAGE_SIZE, Math.max(1, Math.trunc(fields.number('size', 10))))
  const current = Math.max(1, Math.trunc(fields.number('page', 1)))
  return { records: all.slice((current - 1) * size, current * size).map(convert), total: all.length, size, current, pages: Math.ceil(all.length / size) }
}

export const toPictureUrl = (context: RequestContext, path: string) => path.startsWith('/') ? originOf(context) + path : path

const countUnitsSold = (orders: readonly ShopOrderRecord[]) => orders.filter(countsAsSold).reduce((sum, { quantity }) => sum + quantity, 0)
export const unitsSoldOf = ({ id, sold }: Goods): number => sold + countUnitsSold(ordersOfGoods(id))

export function toProduct(context: RequestContext, one: Readonly<Goods>): Product {
  const [first] = one.skus
  return {
    productId: one.id,
    shopId: one.shopId,
    picUrl: toPictureUrl(context, one.pictures[0]),
    productName: one.name,
    productPrice: first.price,
    scorePrice: first.scorePrice,
    salesNumber: unitsSoldOf(one),
    wantProductQuality: collectedGoods.on(one.id).length,
    productStatus: one.onSale ? ON_SALE : 0,
  }
}

/** The average rating of a shop's goods; 5 for a shop without reviews */
function shopScoreOf(shop: Readonly<Shop>): number {
  const ranks = goodsOf(shop.id).flatMap(({ id }) => goodsReviewsOf(id).map(({ rank }) => rank))
  return ranks.length ? Math.round(ranks.reduce((sum, rank) => sum + rank, 0) / ranks.length * 10) / 10 : 5
}

export function toShopInfo(context: RequestContext, shop: Readonly<Shop>, uid: number): ShopInfo {
  return {
    shopId: shop.id,
    shopTitle: shop.title,
    shopLogo: toPictureUrl(context, shop.logo),
    shopScore: shopScoreOf(shop),
    saleVolume: goodsOf(shop.id).reduce((sum, { sold }) => sum + sold, 0) + countUnitsSold(ordersOfShop(shop.id)),
    fansNumber: shopFans.on(shop.id).length,
    follow: !!shopFans.find(uid, shop.id),
    userId: shop.uid,
  }
}

/** Converts the goods of an order to the fields that the app expects on an order card. */
export const goodsFieldsOfOrder = (context: RequestContext, order: Readonly<ShopOrderRecord>) => ({
  shopId: order.shopId,
  shopName: order.shopName,
  shopImages: toPictureUrl(context, order.shopLogo),
  productId: order.goodsId,
  productName: order.goodsName,
  skuImages: toPictureUrl(context, order.picture),
  skuInfo: order.skuText,
  skuAmount: order.cash,
  skuScore: order.points,
  purchaseQuantity: order.quantity,
})

export function toShopOrder(context: RequestContext, order: Readonly<ShopOrderRecord>): ShopOrder {
  const { id, status, quantity } = order
  return {
    orderId: id,
    orderSn: order.sn,
    orderStatus: status,
    payStatus: order.payStatus,
    shippingStatus: order.shippedAt ? 1 : 0,
    commentStatus: order.reviewed ? 1 : 0,
    createTime: formatChinaTime(order.createtime),
    updateTime: formatChinaTime(order.changetime),
    ...goodsFieldsOfOrder(context, order),
    totalAmount: multiplyAmount(order.cash, quantity),
    scorePrice: multiplyAmount(order.points, quantity),
    shippingFee: order.freight,
    addressId: order.addressId,
    consignee: order.consignee,
    mobile: order.mobile,
    province: order.province,
    city: order.city,
    district: order.district,
    address: order.address,
    logisticsName: order.carrier ?? '',
    trackingNo: order.trackingNo ?? '',
    scorePaid: order.pointsTaken !== undefined,
    hasAfterSale: afterSalesOf(id).length > 0,
    ...toParcelTracking(order, shops.get(order.shopId)),
  }
}

export const toGoodsReview = (context: RequestContext, { id, uid, createtime, rank, content, media }: Readonly<StoredGoodsReview>): GoodsReview => ({
  commentId: id,
  avatar: avatarUrl(context, uid),
  username: nameOf(uid),
  addTime: formatChinaTime(createtime),
  commentRank: rank,
  content,
  picUrl: media.map(path => toPictureUrl(context, path)).join(','),
})
