import type { Stored } from '../world/collection'
import type { Amount } from './amounts'
import type { UserCoupon } from '@/wire/bank'
import Big from 'big.js'
import { formatChinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { FARE_VOUCHER } from '@/wire/bank'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'

/** What a coupon is created from. The points mall lists the templates; a user who buys one gets a `Coupon`. */
export interface CouponTemplate extends Stored {
  name: string
  cover: string
  /** What the coupon costs, in points */
  points: string
  left: number
  instructions: string
  /**
   * What the coupon is for: `type` 1 is a train, 2 a plane, 3 a hotel. `couponType` 1 lowers the fare, 2 the
   * service fee.
   */
  type: 1 | 2 | 3
  couponType: 1 | 2
  /** The discount in yuan, for orders of at least `reach` yuan */
  price: string
  reach: string
  days: number
}

export interface Coupon extends Stored {
  uid: number
  /** Id of the `CouponTemplate` */
  kind: number
  until: number
  used?: boolean
}

const NEW_COUPON_MS = 3 * DAY_MS

export const couponTemplates = defineCollection<CouponTemplate>('couponKinds')
export const coupons = defineCollection<Coupon>('coupons')
const couponsOf = coupons.index(({ uid }) => uid)

const usageStateOf = ({ used, until }: Readonly<Coupon>) => used ? 1 : until <= now() ? 2 : 0

function toUserCoupon(coupon: Readonly<Coupon>): UserCoupon {
  const { name, type, couponType, price, reach, days } = couponTemplates.get(coupon.kind)!
  const isNew = now() - (coupon.until - days * DAY_MS) < NEW_COUPON_MS
  return { id: coupon.id, couponId: coupon.kind, couponName: name, type, couponType, price, reachPrice: reach, expTime: formatChinaTime(coupon.until), isUse: usageStateOf(coupon), new: isNew }
}

/** The user's coupons, latest first */
export const ownCoupons = (uid: number): UserCoupon[] => couponsOf(uid).map(toUserCoupon).sort((one, other) => other.id - one.id)

export const getCouponTemplate = (id: number) => {
  const template = couponTemplates.get(id)
  if (!template)
    throw new Refusal('优惠券不存在')
  return template
}

export const giveCoupon = (uid: number, kind: number): Readonly<Coupon> =>
  coupons.add({ uid, kind, until: now() + getCouponTemplate(kind).days * DAY_MS })

export interface CouponOrder {
  /** What is ordered: 1 a train, 2 a plane, 3 a hotel */
  type: number
  /** What the coupon shall lower: 1 the fare, 2 the service fee */
  couponType: number
  /** Price of the order in yuan */
  total: Amount
}

export const isCouponUsableForOrder = ({ isUse, type, couponType, reachPrice }: UserCoupon, order: CouponOrder): boolean =>
  !isUse && type === order.type && (couponType === FARE_VOUCHER) === (order.couponType === FARE_VOUCHER) && new Big(order.total).gte(reachPrice)

/**
 * Returns the discount in yuan of a coupon for an order. Throws when the coupon isn't usable for it or belongs to
 * somebody else.
 */
export function getUsableCouponDiscount(uid: number, id: number, order: CouponOrder): string {
  const coupon = coupons.get(id)
  if (coupon?.uid !== uid || !isCouponUsableForOrder(toUserCoupon(coupon), order))
    throw new Refusal('优惠券不可用')
  return toUserCoupon(coupon).price
}

export const markCouponUsed = (id: number): void => void coupons.change(id, { used: true })

/** Makes a coupon usable again after its order has failed or was cancelled. */
export const markCouponUnused = (id: number): void => void (coupons.get(id) && coupons.change(id, { used: false }))
