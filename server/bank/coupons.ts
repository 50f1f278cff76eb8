import type { Stored } from '../world/collection'
import type { Sum } from './sums'
import type { UserCoupon } from '@/wire/bank'
import Big from 'big.js'
import { chinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'

/** A coupon as the points mall has it */
export interface CouponKind extends Stored {
  name: string
  cover: string
  /** In points */
  points: string
  left: number
  instructions: string
  /** What it is good for: 1 train, 2 plane, 3 hotel; `couponType` 1 off the fare, 2 for a service */
  type: 1 | 2 | 3
  couponType: 1 | 2
  /** What it takes off, in yuan, of an order from `reach` yuan on */
  price: string
  reach: string
  days: number
}

export interface Coupon extends Stored {
  uid: number
  kind: number
  until: number
  used?: boolean
}

const NEW_MS = 3 * DAY_MS

export const couponKinds = collection<CouponKind>('couponKinds')
export const coupons = collection<Coupon>('coupons')
const couponsOf = coupons.index(({ uid }) => uid)

const useOf = ({ used, until }: Readonly<Coupon>) => used ? 1 : until <= now() ? 2 : 0

function shown(coupon: Readonly<Coupon>): UserCoupon {
  const { name, type, couponType, price, reach, days } = couponKinds.get(coupon.kind)!
  const isNew = now() - (coupon.until - days * DAY_MS) < NEW_MS
  return { id: coupon.id, couponId: coupon.kind, couponName: name, type, couponType, price, reachPrice: reach, expTime: chinaTime(coupon.until), isUse: useOf(coupon), new: isNew }
}

/** What somebody has, the newest first */
export const ownCoupons = (uid: number): UserCoupon[] => couponsOf(uid).map(shown).sort((one, other) => other.id - one.id)

export const couponKind = (id: number) => {
  const kind = couponKinds.get(id)
  if (!kind)
    throw new Refusal('优惠券不存在')
  return kind
}

/** A present or a purchase; `kind` is an id of `couponKinds`. */
export const giveCoupon = (uid: number, kind: number): Readonly<Coupon> =>
  coupons.add({ uid, kind, until: now() + couponKind(kind).days * DAY_MS })

export interface CouponUse {
  /** 1 train, 2 plane, 3 hotel */
  type: number
  /** 1 off the fare, 2 for a service */
  couponType: number
  /** What the order comes to, in yuan */
  total: Sum
}

export const fits = ({ isUse, type, couponType, reachPrice }: UserCoupon, use: CouponUse): boolean =>
  !isUse && type === use.type && (couponType === 1) === (use.couponType === 1) && new Big(use.total).gte(reachPrice)

/** What a coupon takes off an order. One that doesn't fit, or is somebody else's, is refused. */
export function worthOf(uid: number, id: number, use: CouponUse): string {
  const coupon = coupons.get(id)
  if (coupon?.uid !== uid || !fits(shown(coupon), use))
    throw new Refusal('优惠券不可用')
  return shown(coupon).price
}

export const useUpCoupon = (id: number): void => void coupons.change(id, { used: true })

/** Gives a coupon back whose order was cancelled or refused. */
export const returnCoupon = (id: number): void => void (coupons.get(id) && coupons.change(id, { used: false }))
