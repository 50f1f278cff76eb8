import type { Stored } from '../collection'
import type { DeliveryAddress } from '@/wire/shop'
import { collection } from '../collection'

/** An order keeps what it was made of: goods, prices and addresses may change or go afterwards. */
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
  /** Of one piece */
  cash: string
  points: string
  quantity: number
  freight: string
  createtime: number
  changetime: number
  /** See `ORDER` and `PAID` */
  status: number
  payStatus: number
  reviewed?: boolean
  /** The buyer has put it out of his list. */
  removed?: boolean
  /** The points that were taken, their fee included */
  pointsTaken?: string
  /** The money that was taken, and the payment that took it */
  cashTaken?: string
  payment?: string
  /** What was given back of both: once */
  refunded?: boolean
  carrier?: string
  trackingNo?: string
  shippedAt?: number
  receivedAt?: number
  /** The buyer asked the seller to hurry. */
  urgedAt?: number
}

export const orders = collection<Order>('shopOrders')
export const ordersOf = orders.index(({ uid }) => uid)
export const ordersOfShop = orders.index(({ shopId }) => shopId)
export const ordersOfGoods = orders.index(({ goodsId }) => goodsId)

export interface AfterSaleCase extends Stored {
  uid: number
  orderId: number
  /** 1: the goods go back, 2: they stay */
  type: 1 | 2
  reason: string
  pictures: string[]
  /** See `AFTER_SALE` */
  status: number
  refuseReason: string
  createtime: number
}

export const afterSales = collection<AfterSaleCase>('afterSales')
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

export const reviews = collection<Review>('goodsReviews')
export const reviewsOf = reviews.index(({ goodsId }) => goodsId)
