import Big from 'big.js'

/** What tickets are sold and taken back by. The server follows it, and the notes for buyers are written from it. */

/** Today counts. */
export const SALE_DAYS = 15
export const PAY_MINUTES = 10
export const MOST_PASSENGERS = 9
/** With more of them nobody chooses a seat. */
export const MOST_WITH_SEATS = 5
/** For each ticket, in yuan */
export const SERVICE_FEE = 5

/** A ticket that goes back at least so many hours before the train leaves costs this part of its fare. */
export const REFUND_FEES = [
  { hours: 8 * 24, share: 0, text: '8天以上' },
  { hours: 48, share: 0.05, text: '48小时以上、不足8天' },
  { hours: 24, share: 0.1, text: '24小时以上、不足48小时' },
  { hours: 0, share: 0.2, text: '不足24小时' },
] as const
/** A smaller fee is raised to it, in yuan; no fee stays none. */
export const LEAST_FEE = 2

/** When all of China travels: tickets that were changed into this time cost more to give back. */
export const SPRING = { from: '2025-01-14', to: '2025-02-22', share: 0.2 } as const

const percent = (share: number) => `${share * 100}%`
const written = (day: string) => `${Number(day.slice(0, 4))}年${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`
export const SPRING_TEXT = `${written(SPRING.from)}-${written(SPRING.to)}`
export const feeText = (share: number): string => share ? `票价${percent(share)}` : '免收'

export const CHANGE_NOTE = `每张车票只能改签一次，发车后改签的车票不允许退票。改签后的车票发车日期在春运期间（${SPRING_TEXT}）的，退票时按票面价格*${percent(SPRING.share)}收取退票手续费。`

interface Costs {
  fares: Big.BigSource
  fees: Big.BigSource
  /** Coupons */
  voucher?: Big.BigSource
  service?: Big.BigSource
}

/** What a coupon takes off a sum: no more than there is */
export const takenOff = (sum: Big.BigSource, coupon: Big.BigSource = 0): Big => new Big(coupon).gt(sum) ? new Big(sum) : new Big(coupon)
const less = (sum: Big.BigSource, coupon?: Big.BigSource) => new Big(sum).minus(takenOff(sum, coupon))

/** What an order costs: coupons for fares take off fares, those for the service its fee. */
export const totalOf = ({ fares, fees, voucher, service }: Costs): Big => less(fares, voucher).plus(less(fees, service))
