import type { ApiEnvelope } from './envelope'
import type { Read, Reader } from '@/common/read'
import { flag, id, key, list, longText, maybe, number, oneOf, record, sum, text } from '@/common/read'

/** What points were moved for; the places of the tabs in their log */
export const POINTS = { other: 0, sentPacket: 1, gotPacket: 2, mall: 3, charity: 4, live: 5 } as const
/** What money was paid for; the places of the tabs in its log */
export const MONEY = { other: 0, membership: 1, travel: 2, live: 3, shopping: 4 } as const
/** Kinds of orders in the money log that pages tell apart */
export const ORDER_OF_MEMBERSHIPS = 4

export const PAID = 1
export const RETURNED = 2
export const FAILED = 3

/** Where a payment is made; the server opens other channels for each. */
export const SPECIES = { none: 0, train: 1, hotel: 2, membership: 3, goods: 4, idleGoods: 5 } as const

/** So long an order can be paid, where nothing else ends its time earlier. */
export const PAY_WITHIN_MS = 30 * 60_000

export const CHANNELS = ['alipay', 'jlAlipay', 'wxpay', 'fastpay'] as const
export type PayChannel = typeof CHANNELS[number]

const quickPayCard = record({ id, bankName: text, cardNumber: text, phone: text, isDefault: flag })
export type QuickPayCard = Read<typeof quickPayCard>

/** `voList`: the cards that "fastpay" can be paid with */
export const payChannelConfig = record({ payType: key, name: maybe(text), recommend: number, voList: maybe(list(quickPayCard)) })
export type PayChannelConfig = Read<typeof payChannelConfig>

/** How an order stands: only "paid" and "expired" are final, a failed one can be paid anew. */
export const paymentState = record({ mvrxOrderNo: key, state: oneOf(['new', 'waiting', 'paid', 'failed', 'expired'], 'waiting') })
export type PaymentState = Read<typeof paymentState>

/**
 * The reply that creates an order: `data` is what the chosen channel wants to know. `mvrxOrderNo` names the order;
 * not every server says it here.
 */
export type OrderReply<Data = string> = ApiEnvelope<Data> & { mvrxOrderNo?: string }

/** What a sum of points comes to with the fee */
export const pointsWithFee = record({ gfPriceEnd: sum, exchangeRatePercent: text })
export type PointsWithFee = Read<typeof pointsWithFee>

/** 1 train, 2 plane, 3 hotel */
export const COUPON_FOR = { train: 1, plane: 2, hotel: 3 } as const
/** Takes something off the fare; others pay for a service. */
export const FARE_VOUCHER = 1

/** A coupon that points buy */
export const mallCoupon = record({
  couponId: id,
  couponName: text,
  coverImgPath: text,
  gfPrice: sum,
  surplusNum: number,
  couponSpecies: number,
  instructions: longText,
})
export type MallCoupon = Read<typeof mallCoupon>

/** A coupon that somebody has. `isUse`: 0 unused, 1 used, 2 expired */
export const userCoupon = record({
  id,
  couponId: id,
  couponName: text,
  type: oneOf([1, 2, 3], 3),
  couponType: number,
  price: sum,
  reachPrice: sum,
  expTime: text,
  isUse: oneOf([0, 1, 2], 0),
  new: flag,
})
export type UserCoupon = Read<typeof userCoupon>

/** A bound card as its owner's list shows it */
export const bankCard = record({ id, bankName: text, cardTypeName: text, maskedCardNumber: text, isDefault: flag })
export type BankCard = Read<typeof bankCard>
export const MOST_CARDS = 5

export const cardIssuer = record({ issuer: text })
export type CardIssuer = Read<typeof cardIssuer>

/** What a membership costs: `price` is the list price, `payPrice` the price to pay. */
export const vipPlan = record({ id, title: text, payPrice: sum, price: maybe(sum) })
export type VipPlan = Read<typeof vipPlan>

/** Somebody for whom a membership is bought; `isUpWindow`: his number here isn't the one that holds the membership. */
export const rechargedUser = record({ uid: id, avatar: text, username: text, telephone: text, isUpWindow: flag })
export type RechargedUser = Read<typeof rechargedUser>

/** One line of an order for several people */
export const rechargeEntry = record({ uid: id, mealId: id })

/** A movement of points; not every server numbers them. `status` 0: spent, else earned; `payState` 0: it succeeded */
export const pointsLogEntry = record({ id: maybe(id), businessName: text, status: number, payGf: sum, payState: number, createTime: text, orderSn: key })
export type PointsLogEntry = Read<typeof pointsLogEntry>

/** A payment in money. `type`: `PAID`, `RETURNED` or `FAILED` */
export const moneyLogEntry = record({ id: maybe(id), businessName: text, payType: text, type: number, tradeAmount: sum, orderType: number, mvrxOrderNo: key, createTime: text })
export type MoneyLogEntry = Read<typeof moneyLogEntry>

/** One month of a log: "2027-01" */
export const monthOf = <Of extends Reader>(entry: Of) => record({ time: key, gfLogVoList: list(entry) })
export interface Month<Entry> {
  time: string
  gfLogVoList: Entry[]
}
