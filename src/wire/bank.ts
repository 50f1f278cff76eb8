import type { ApiEnvelope } from './envelope'
import type { Infer, Schema } from '@/common/schema'
import { amount, flag, id, key, list, longText, number, oneOf, optional, record, text } from '@/common/schema'

/** Categories of the points log, in the order of its tabs */
export const POINTS_CATEGORIES = { other: 0, sentPacket: 1, gotPacket: 2, mall: 3, charity: 4, live: 5 } as const
/** Categories of the money log, in the order of its tabs */
export const MONEY_CATEGORIES = { other: 0, membership: 1, travel: 2, live: 3, shopping: 4 } as const
/** Order types that the money log distinguishes */
export const MEMBERSHIP_ORDER = 4

export const PAYMENT_SUCCEEDED = 1
export const PAYMENT_REFUNDED = 2
export const PAYMENT_FAILED = 3

/** What is being paid for, which determines the available payment methods */
export const PAYMENT_SPECIES = { none: 0, train: 1, hotel: 2, membership: 3, goods: 4, idleGoods: 5 } as const

/** How long an order can be paid unless it expires earlier */
export const PAYMENT_DEADLINE_MS = 30 * 60_000

export const PAYMENT_METHODS = ['alipay', 'jlAlipay', 'wxpay', 'fastpay'] as const
export type PaymentMethod = typeof PAYMENT_METHODS[number]

const quickPayCard = record({ id, bankName: text, cardNumber: text, phone: text, isDefault: flag })
export type QuickPayCard = Infer<typeof quickPayCard>

/** `voList` contains the cards for "fastpay". */
export const payChannelConfig = record({ payType: key, name: optional(text), recommend: number, voList: optional(list(quickPayCard)) })
export type PayChannelConfig = Infer<typeof payChannelConfig>

/** The state of an order. Only "paid" and "expired" are final; a failed payment can be repeated. */
export const paymentState = record({ mvrxOrderNo: key, state: oneOf(['new', 'waiting', 'paid', 'failed', 'expired'], 'waiting') })
export type PaymentState = Infer<typeof paymentState>

/**
 * The response to creating an order. `data` depends on the payment method; `mvrxOrderNo` is the order number, which
 * some servers omit.
 */
export type OrderReply<Data = string> = ApiEnvelope<Data> & { mvrxOrderNo?: string }

/** An amount of points including the fee */
export const pointsWithFee = record({ gfPriceEnd: amount, exchangeRatePercent: text })
export type PointsWithFee = Infer<typeof pointsWithFee>

/** 1 train, 2 plane, 3 hotel */
export const COUPON_TYPE = { train: 1, plane: 2, hotel: 3 } as const
/** A coupon that reduces the fare; others pay for a service. */
export const FARE_VOUCHER = 1

/** A coupon that can be bought with points */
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

/** A user's coupon. `isUse`: 0 unused, 1 used, 2 expired */
export const userCoupon = record({
  id,
  couponId: id,
  couponName: text,
  type: oneOf([1, 2, 3], 3),
  couponType: number,
  price: amount,
  reachPrice: amount,
  expTime: text,
  isUse: oneOf([0, 1, 2], 0),
  new: flag,
})
export type UserCoupon = Infer<typeof userCoupon>

/** A user's bank card with a masked number */
export const bankCard = record({ id, bankName: text, cardTypeName: text, maskedCardNumber: text, isDefault: flag })
export type BankCard = Infer<typeof bankCard>
export const MAX_BANK_CARDS = 5

export const cardIssuer = record({ issuer: text })
export type CardIssuer = Infer<typeof cardIssuer>

/** A membership plan: `price` is the list price, `payPrice` the price to pay. */
export const vipPlan = record({ id, title: text, payPrice: amount, price: optional(amount) })
export type VipPlan = Infer<typeof vipPlan>

/** The receiver of a membership. With `isUpWindow`, the membership belongs to another telephone number of the user. */
export const rechargedUser = record({ uid: id, avatar: text, username: text, telephone: text, isUpWindow: flag })
export type RechargedUser = Infer<typeof rechargedUser>

/** One item of an order for several people */
export const rechargeEntry = record({ uid: id, mealId: id })

/** An entry of the points log; some servers omit the id. `status` 0: spent, otherwise earned; `payState` 0: successful */
export const pointsLogEntry = record({ id: optional(id), businessName: text, status: number, payGf: amount, payState: number, createTime: text, orderSn: key })
export type PointsLogEntry = Infer<typeof pointsLogEntry>

/** An entry of the money log. `type`: `PAYMENT_SUCCEEDED`, `PAYMENT_REFUNDED` or `PAYMENT_FAILED` */
export const moneyLogEntry = record({ id: optional(id), businessName: text, payType: text, type: number, tradeAmount: amount, orderType: number, mvrxOrderNo: key, createTime: text })
export type MoneyLogEntry = Infer<typeof moneyLogEntry>

/** One month of a log, such as "2027-01" */
export const monthlyLogSchema = <Of extends Schema>(entry: Of) => record({ time: key, gfLogVoList: list(entry) })
export interface LogMonth<Entry> {
  time: string
  gfLogVoList: Entry[]
}
