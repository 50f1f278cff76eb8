import { list, record } from '@/common/read'
import { userCoupon } from '@/wire/bank'
import { ajax } from './client'

export interface CouponQuery {
  /** The fares of the order that it is for */
  price: string
  /** 1 off the fare, 2 for a service */
  couponType: number
  /** 0 unused */
  isUse: number
  /** 1 train, 2 plane, 3 hotel */
  type: number
}

/** The user's coupons that are good for an order */
export const getUserCouponList = async (data: CouponQuery, quiet = true) =>
  (await ajax({ url: '/coupon/userCouponList', method: 'POST', data, isJson: true, needToken: true, quiet, reads: record({ content: list(userCoupon) }) })).data.content
