/*
 * Turns stored shop records into the shapes that the app receives. Sales, scores and followers are
 * counted from the collections at each call, so nothing here has to be kept up to date. The
 * `Visit` supplies the page wanted and the server's own address, which is put in front of picture
 * paths. Nothing in these functions changes a record.
 */
import type { Visit } from '../kernel'
import type { Goods, Shop } from '../world/shop/goods'
import type { Order, Review } from '../world/shop/orders'
import type { GoodsReview, Product, ShopInfo, ShopOrder, ShopPage } from '@/wire/shop'
import { times } from '@/common/sums'
import { chinaTime } from '@/common/time/china'
import { avatarOf, originOf } from '../files/addresses'
import { nameOf } from '../world/people'
import { collectedGoods, goodsOf, shopFans, shops } from '../world/shop/goods'
import { afterSalesOf, ordersOfGoods, ordersOfShop, reviewsOf } from '../world/shop/orders'
import { isSold } from './orders'
import { wayOf } from './parcels'

const MOST_AT_ONCE = 200

/** The page of a list that a request asks for */
export function pageOf<From, T>(all: readonly From[], { fields }: Visit, write: (one: From) => T): ShopPage<T> {
  // Keeps the size between 1 and 200 and drops fractions: 0 becomes 1, 2.7 becomes 2 and 1000
  // becomes 200.
  const size = Math.min(MOST_AT_ONCE, Math.max(1, Math.trunc(fields.number('size', 10))))
  const current = Math.max(1, Math.trunc(fields.number('page', 1)))
  // Only the records of the page are converted. With 25 records and size 10, page 3 holds the last
  // five. A page past the end is empty but still reports the totals, and an empty list has 0
  // pages.
  return { records: all.slice((current - 1) * size, current * size).map(write), total: all.length, size, current, pages: Math.ceil(all.length / size) }
}

/** A picture of this server by its whole address: its path doesn't know where it stands. */
export const pictured = (visit: Visit, path: string) => path.startsWith('/') ? originOf(visit) + path : path

const piecesOf = (orders: readonly Order[]) => orders.filter(isSold).reduce((sum, { quantity }) => sum + quantity, 0)
/**
 * Adds the pieces in sold orders to the number stored with the product: 120 stored and orders of 1
 * and 3 pieces make 124.
 */
export const soldOf = ({ id, sold }: Goods): number => sold + piecesOf(ordersOfGoods(id))

export function productOf(visit: Visit, one: Readonly<Goods>): Product {
  // The first variant sets the price shown in lists, so a product needs at least one variant and
  // one picture.
  const [first] = one.skus
  return {
    productId: one.id,
    shopId: one.shopId,
    picUrl: pictured(visit, one.pictures[0]),
    productName: one.name,
    productPrice: first.price,
    scorePrice: first.scorePrice,
    salesNumber: soldOf(one),
    wantProductQuality: collectedGoods.on(one.id).length,
    productStatus: one.onSale ? 1 : 0,
  }
}

/** What buyers thought of all that a shop sells; new shops begin with the full five. */
function scoreOf(shop: Readonly<Shop>): number {
  // Pools the reviews of all goods, so a product with many reviews weighs more than one with few.
  const ranks = goodsOf(shop.id).flatMap(({ id }) => reviewsOf(id).map(({ rank }) => rank))
  // Rounds to one decimal: ranks 5, 4 and 4 average 4.33 and give 4.3. Checking the length first
  // avoids a division by zero.
  return ranks.length ? Math.round(ranks.reduce((sum, rank) => sum + rank, 0) / ranks.length * 10) / 10 : 5
}

/**
 * `uid` is the user who is looking and only decides `follow`; `userId` in the result is the shop's
 * owner.
 */
export function shopOf(visit: Visit, shop: Readonly<Shop>, uid: number): ShopInfo {
  return {
    shopId: shop.id,
    shopTitle: shop.title,
    shopLogo: pictured(visit, shop.logo),
    shopScore: scoreOf(shop),
    saleVolume: goodsOf(shop.id).reduce((sum, { sold }) => sum + sold, 0) + piecesOf(ordersOfShop(shop.id)),
    fansNumber: shopFans.on(shop.id).length,
    follow: !!shopFans.find(uid, shop.id),
    userId: shop.uid,
  }
}

/** The goods as the card of an order shows them */
export const goodsOfOrder = (visit: Visit, order: Readonly<Order>) => ({
  shopId: order.shopId,
  shopName: order.shopName,
  shopImages: pictured(visit, order.shopLogo),
  productId: order.goodsId,
  productName: order.goodsName,
  skuImages: pictured(visit, order.picture),
  skuInfo: order.skuText,
  skuAmount: order.cash,
  skuScore: order.points,
  purchaseQuantity: order.quantity,
})

/**
 * Names, prices and address come from the order itself, so later changes to the product don't show
 * up here. `skuAmount` is the price of one piece and `totalAmount` that of all: 3 pieces at 20
 * make 60, with shipping listed separately. Points count as paid as soon as `pointsTaken` is
 * defined, even if it is 0.
 */
export function orderOf(visit: Visit, order: Readonly<Order>): ShopOrder {
  const { id, status, quantity } = order
  return {
    orderId: id,
    orderSn: order.sn,
    orderStatus: status,
    payStatus: order.payStatus,
    shippingStatus: order.shippedAt ? 1 : 0,
    commentStatus: order.reviewed ? 1 : 0,
    createTime: chinaTime(order.createtime),
    updateTime: chinaTime(order.changetime),
    ...goodsOfOrder(visit, order),
    totalAmount: times(order.cash, quantity),
    scorePrice: times(order.points, quantity),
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
    ...wayOf(order, shops.get(order.shopId)),
  }
}

/**
 * Several pictures travel as one string separated by commas, so a path must not contain a comma
 * itself.
 */
export const reviewOf = (visit: Visit, { id, uid, createtime, rank, content, media }: Readonly<Review>): GoodsReview => ({
  commentId: id,
  avatar: avatarOf(visit, uid),
  username: nameOf(uid),
  addTime: chinaTime(createtime),
  commentRank: rank,
  content,
  picUrl: media.map(path => pictured(visit, path)).join(','),
})
