import type { ApiEnvelope } from './envelope'
import type { Infer, Schema } from '@/common/schema'
import { amount, flag, id, key, list, longText, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

/** Categories of entries in the points log. The numbers from 1 on are those of its tabs; tab 0 shows all. */
export const POINTS_CATEGORIES = { other: 0, sentPacket: 1, gotPacket: 2, mall: 3, charity: 4, live: 5 } as const
/** Categories of entries in the money log. The numbers from 1 on are those of its tabs; tab 0 shows all. */
export const MONEY_CATEGORIES = { other: 0, membership: 1, travel: 2, live: 3, shopping: 4 } as const
/** The `orderType` of membership purchases in the money log */
export const MEMBERSHIP_ORDER = 4

export const PAYMENT_SUCCEEDED = 1
export const PAYMENT_REFUNDED = 2
export const PAYMENT_FAILED = 3

/** Response code when a price has changed since the app displayed it. The app then loads the new one. */
export const PRICE_CHANGED = 409

/** What a payment is for. The available payment methods depend on it. */
export const PAYMENT_SPECIES = { none: 0, train: 1, hotel: 2, membership: 3, goods: 4, idleGoods: 5 } as const

/** How long users can pay for an order, unless its kind has a shorter limit, as train tickets do */
export const PAYMENT_DEADLINE_MS = 30 * 60_000

export const PAYMENT_METHODS = ['alipay', 'jlAlipay', 'wxpay', 'fastpay'] as const
export type PaymentMethod = typeof PAYMENT_METHODS[number]

const quickPayCard = record({ id, bankName: text, cardNumber: text, phone: text, isDefault: flag })
export type QuickPayCard = Infer<typeof quickPayCard>

/** A payment method that the user can choose. For "fastpay", `voList` contains the user's bank cards. */
export const payChannelConfig = record({ payType: key, name: optional(text), recommend: number, voList: optional(list(quickPayCard)) })
export type PayChannelConfig = Infer<typeof payChannelConfig>

/** The payment state of an order. Only "paid" and "expired" are final: after "failed" the user can pay again. */
export const paymentState = record({ mvrxOrderNo: key, state: oneOfOrDefault(['new', 'waiting', 'paid', 'failed', 'expired'], 'waiting') })
export type PaymentState = Infer<typeof paymentState>

/**
 * The response to creating an order. `data` is what the chosen payment method needs to start; `mvrxOrderNo` is the
 * order number, which some servers omit.
 */
export type OrderReply<Data = string> = ApiEnvelope<Data> & { mvrxOrderNo?: string }

/** What a payment in points costs: the price including the fee (`gfPriceEnd`), and the fee in percent */
export const pointsWithFee = record({ gfPriceEnd: amount, exchangeRatePercent: text })
export type PointsWithFee = Infer<typeof pointsWithFee>

export const COUPON_TYPE = { train: 1, plane: 2, hotel: 3 } as const
/** The `couponType` of coupons that reduce the fare. All others reduce a service fee. */
export const FARE_VOUCHER = 1

/** A coupon that users can buy with points */
export const mallCoupon = record({
  couponId: id,
  couponName: text,
  coverImgPath: text,
  gfPrice: amount,
  surplusNum: number,
  couponSpecies: number,
  instructions: longText,
})
export type MallCoupon = Infer<typeof mallCoupon>

/** A coupon that the user owns. `isUse`: 0 unused, 1 used, 2 expired */
export const userCoupon = record({
  id,
  couponId: id,
  couponName: text,
  type: oneOfOrDefault([1, 2, 3], 3),
  couponType: number,
  price: amount,
  reachPrice: amount,
  expTime: text,
  isUse: oneOfOrDefault([0, 1, 2], 0),
  new: flag,
})
export type UserCoupon = Infer<typeof userCoupon>

/** One of the user's bank cards. Only the last digits of its number are included. */
export const bankCard = record({ id, bankName: text, cardTypeName: text, maskedCardNumber: text, isDefault: flag })
export type BankCard = Infer<typeof bankCard>
export const MAX_BANK_CARDS = 5

export const cardIssuer = record({ issuer: text })
export type CardIssuer = Infer<typeof cardIssuer>

/** A membership that users can buy: `price` is the regular price, `payPrice` the current one. */
export const vipPlan = record({ id, title: text, payPrice: amount, price: optional(amount) })
export type VipPlan = Infer<typeof vipPlan>

/**
 * A user for whom somebody wants to buy a membership. If `isUpWindow` is true, the linked account has another telephone
 * number, so the payer must confirm.
 */
export const rechargedUser = record({ uid: id, avatar: text, username: text, telephone: text, isUpWindow: flag })
export type RechargedUser = Infer<typeof rechargedUser>

/** One receiver in an order of memberships for several people: the user, and the chosen plan (`mealId`) */
export const rechargeEntry = record({ uid: id, mealId: id })

/** The `status` of entries in the points log for points that were spent, not earned */
export const POINTS_SPENT = 0
/** The `payState` of successful payments in the points log */
export const POINTS_PAID = 0

/** An entry of the points log. Some servers omit the id. */
export const pointsLogEntry = record({ id: optional(id), businessName: text, status: number, payGf: amount, payState: number, createTime: text, orderSn: key })
export type PointsLogEntry = Infer<typeof pointsLogEntry>

/** An entry of the money log. `type` is `PAYMENT_SUCCEEDED`, `PAYMENT_REFUNDED` or `PAYMENT_FAILED`. */
export const moneyLogEntry = record({ id: optional(id), businessName: text, payType: text, type: number, tradeAmount: amount, orderType: number, mvrxOrderNo: key, createTime: text })
export type MoneyLogEntry = Infer<typeof moneyLogEntry>

/**
 * Creates the schema for one month of the points or money log. `entry` is the schema of its entries; `time` is text
 * such as "2027-01".
 */
export const createLogMonthSchema = <Of extends Schema>(entry: Of) => record({ time: key, gfLogVoList: list(entry) })
export interface LogMonth<Entry> {
  time: string
  gfLogVoList: Entry[]
}
