import { list, record } from '@/common/schema'
import { userCoupon } from '@/wire/bank'
import { ajax } from './client'

export interface CouponQuery {
  /** The total of the order. Coupons that need a higher one are left out. */
  price: string
  /** 1: coupons for the fare, 2: for an additional service */
  couponType: number
  /** The state of the coupons: 0 unused, 1 used, 2 expired */
  isUse: number
  /** What the coupons are for: 1 trains, 2 planes, 3 hotels */
  type: number
}

/** Fetches the user's coupons that can be used for an order. */
export const getUserCouponList = async (data: CouponQuery, quiet = true) =>
  (await ajax({ url: '/coupon/userCouponList', method: 'POST', data, isJson: true, needToken: true, quiet, reads: record({ content: list(userCoupon) }) })).data.content
