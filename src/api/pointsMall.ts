import { list, record } from '@/common/schema'
import { mallCoupon, userCoupon } from '@/wire/bank'
import { createDuplicatePointsPaymentCheck } from './bills'
import { ajax } from './client'

/** Fetches the coupons that can be bought with points. `type`: 1 trains, 2 planes, 3 hotels, '' all */
export const getCouponList = (type: number | '') =>
  ajax({ url: '/coupon/getCouponList', params: { type }, needToken: true, reads: record({ content: list(mallCoupon) }) })

export const getCouponDetails = (couponId: string) =>
  ajax({ url: '/coupon/getCouponDetails', params: { couponId }, needToken: true, reads: mallCoupon })

export interface CouponPurchase {
  couponId: string
  payPassword: string
  /** The coupon's price in points, without and with the fee */
  num: string
  totalNum: string
}

export const changeCouponDetails = (exchange: CouponPurchase, couponName: string) =>
  ajax({ url: '/coupon/exchangeCoupon', method: 'POST', data: exchange, isJson: true, needToken: true, makes: { what: `coupon ${exchange.couponId}`, content: '', ...createDuplicatePointsPaymentCheck(exchange.totalNum, couponName) }, mayBeEmpty: true })

/** Fetches the user's own coupons. `type`: 1 trains, 2 planes, 3 hotels, 0 all; `isUse`: 0 unused, 1 used, 2 expired */
export const getOwnCouponsByState = (type: number, isUse: number) =>
  ajax({ url: '/coupon/userCouponList', method: 'POST', data: { type, isUse }, isJson: true, needToken: true, reads: record({ content: list(userCoupon) }) })
