import type { Stored } from '../collection'
import type { DeliveryAddress } from '@/wire/shop'
import { defineCollection } from '../collection'

/** An order has copies of names, prices and address, because the originals may change or be deleted. */
export interface Order extends Stored, Omit<DeliveryAddress, 'isDefault'> {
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
  /** Price of one piece */
  cash: string
  points: string
  quantity: number
  freight: string
  createtime: number
  changetime: number
  /** Values of `SHOP_ORDER_STATUS` and `SHOP_PAY_STATUS` */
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

export const orders = defineCollection<Order>('shopOrders')
export const ordersOf = orders.index(({ uid }) => uid)
export const ordersOfShop = orders.index(({ shopId }) => shopId)
export const ordersOfGoods = orders.index(({ goodsId }) => goodsId)

export interface AfterSaleCase extends Stored {
  uid: number
  orderId: number
  /** 1: return and refund, 2: refund only */
  type: 1 | 2
  reason: string
  pictures: string[]
  /** One of `AFTER_SALE` */
  status: number
  refuseReason: string
  createtime: number
}

export const afterSales = defineCollection<AfterSaleCase>('afterSales')
export const afterSalesOf = afterSales.index(({ orderId }) => orderId)

export interface Review extends Stored {
  uid: number
  orderId: number
  goodsId: number
  rank: number
  content: string
  media: string[]
  createtime: number
}

export const reviews = defineCollection<Review>('goodsReviews')
export const goodsReviewsOf = reviews.index(({ goodsId }) => goodsId)
