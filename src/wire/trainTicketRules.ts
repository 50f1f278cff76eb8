import Big from 'big.js'

/** Rules for selling and refunding train tickets, used by the server and for the notes shown to buyers */

/** For how many days train tickets are on sale, counted from today */
export const SALE_DAYS = 15
export const PAY_MINUTES = 10
export const MAX_PASSENGERS = 9
/** Passengers can choose their seats only if the order has at most this many passengers. */
export const MAX_PASSENGERS_CHOOSING_SEATS = 5
/** The service fee for each train ticket, in yuan */
export const SERVICE_FEE = 5

/**
 * The fees for returning a train ticket, as a share of the fare. They depend on how many hours are left until
 * departure.
 */
export const REFUND_FEES = [
  { hours: 8 * 24, share: 0, text: '8天以上' },
  { hours: 48, share: 0.05, text: '48小时以上、不足8天' },
  { hours: 24, share: 0.1, text: '24小时以上、不足48小时' },
  { hours: 0, share: 0.2, text: '不足24小时' },
] as const
/** The minimum fee for returning a train ticket, in yuan, unless the return is free */
export const MIN_REFUND_FEE = 2

/**
 * The Spring Festival travel season. Returning a ticket that was changed to a train in this period costs this share of
 * the fare.
 */
export const SPRING_FESTIVAL = { from: '2025-01-14', to: '2025-02-22', share: 0.2 } as const

const percent = (share: number) => `${share * 100}%`
const formatChineseDate = (day: string) => `${Number(day.slice(0, 4))}年${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`
export const SPRING_FESTIVAL_TEXT = `${formatChineseDate(SPRING_FESTIVAL.from)}-${formatChineseDate(SPRING_FESTIVAL.to)}`
export const formatRefundFeeRate = (share: number): string => share ? `票价${percent(share)}` : '免收'

export const CHANGE_RULES_TEXT = `每张车票只能改签一次，发车后改签的车票不允许退票。改签后的车票发车日期在春运期间（${SPRING_FESTIVAL_TEXT}）的，退票时按票面价格*${percent(SPRING_FESTIVAL.share)}收取退票手续费。`

interface OrderCosts {
  fares: Big.BigSource
  fees: Big.BigSource
  /** The values of the coupons used for this order: `voucher` reduces the fares, `service` the service fees. */
  voucher?: Big.BigSource
  service?: Big.BigSource
}

/** Returns how much a coupon takes off an amount: its value, but at most the whole amount. */
export const capCouponDiscount = (sum: Big.BigSource, coupon: Big.BigSource = 0): Big => new Big(coupon).gt(sum) ? new Big(sum) : new Big(coupon)
const subtractCoupon = (sum: Big.BigSource, coupon?: Big.BigSource) => new Big(sum).minus(capCouponDiscount(sum, coupon))

/** Returns the price of a train order: the fares plus the service fees, each reduced by its own coupon. */
export const sumTrainOrderCosts = ({ fares, fees, voucher, service }: OrderCosts): Big => subtractCoupon(fares, voucher).plus(subtractCoupon(fees, service))
