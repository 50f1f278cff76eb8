import { list, record } from '@/common/schema'
import { userCoupon } from '@/wire/bank'
import { ajax } from './client'

export interface CouponQuery {
  /** The fares of the order that the coupon is for */
  price: string
  /** 1 off the fare, 2 for a service */
  couponType: number
  /** 0 unused */
  isUse: number
  /** 1 train, 2 plane, 3 hotel */
  type: number
}

/** The user's coupons that can be used for an order */
export const getUserCouponList = async (data: CouponQuery, quiet = true) =>
  (await ajax({ url: '/coupon/userCouponList', method: 'POST', data, isJson: true, needToken: true, quiet, reads: record({ content: list(userCoupon) }) })).data.content
