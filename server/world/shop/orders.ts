import type { Stored } from '../collection'
import type { DeliveryAddress } from '@/wire/shop'
import { defineCollection } from '../collection'

/**
 * An order for one kind of goods. It contains copies of names, prices and address, because the originals may change or
 * be deleted.
 */
export interface ShopOrderRecord extends Stored, Omit<DeliveryAddress, 'isDefault'> {
  uid: number
  sn: string
  shopId: number
  shopName: string
  shopLogo: string
  goodsId: number
  goodsName: string
  skuId: number
  skuText: string
  picture: string
  /** The price of one piece is `cash` in yuan plus `points`. */
  cash: string
  points: string
  quantity: number
  freight: string
  createtime: number
  changetime: number
  /** `status` is one of `SHOP_ORDER_STATUS`, `payStatus` one of `SHOP_PAY_STATUS`. */
  status: number
  payStatus: number
  reviewed?: boolean
  /** The buyer has deleted the order from their list. */
  removed?: boolean
  /** The points charged, including the fee */
  pointsTaken?: string
  /** The money charged, and the number of its payment */
  cashTaken?: string
  payment?: string
  /** Whether points and money were refunded, so that it never happens twice */
  refunded?: boolean
  carrier?: string
  trackingNo?: string
  shippedAt?: number
  receivedAt?: number
  /** When the buyer last asked the seller to hurry */
  urgedAt?: number
}

export const orders = defineCollection<ShopOrderRecord>('shopOrders')
export const ordersOf = orders.index(({ uid }) => uid)
export const ordersOfShop = orders.index(({ shopId }) => shopId)
export const ordersOfGoods = orders.index(({ goodsId }) => goodsId)

export interface AfterSaleCase extends Stored {
  uid: number
  orderId: number
  /** What the buyer wants: 1 to return the goods and get a refund, 2 only a refund */
  type: 1 | 2
  reason: string
  pictures: string[]
  /** How far the request for a refund is: one of `AFTER_SALE_STATUS` */
  status: number
  refuseReason: string
  createtime: number
}

export const afterSales = defineCollection<AfterSaleCase>('afterSales')
export const afterSalesOf = afterSales.index(({ orderId }) => orderId)

export interface StoredGoodsReview extends Stored {
  uid: number
  orderId: number
  goodsId: number
  rank: number
  content: string
  media: string[]
  createtime: number
}

export const goodsReviews = defineCollection<StoredGoodsReview>('goodsReviews')
export const goodsReviewsOf = goodsReviews.index(({ goodsId }) => goodsId)
