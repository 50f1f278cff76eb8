import type { TrainOrderRecord, UsedCoupon } from '../world/trains'
import type { TrainOrderRequest } from '@/wire/trains'
import Big from 'big.js'
import { COUPON_TYPE } from '@/wire/bank'
import { getUsableCouponDiscount, markCouponUnused, markCouponUsed } from '../bank/coupons'
import { findPayment, refundPayment } from '../bank/payments'

/** Marks the chosen coupons as used. If one of them doesn't fit the order, throws and leaves both unused. */
export function redeemCoupons(uid: number, { voucherCouponId, serviceCouponId }: Pick<TrainOrderRequest, 'voucherCouponId' | 'serviceCouponId'>, total: string): Pick<TrainOrderRecord, 'voucher' | 'service'> {
  const couponFor = (couponType: 1 | 2, id?: number): UsedCoupon | undefined =>
    id ? { id, price: getUsableCouponDiscount(uid, id, { type: COUPON_TYPE.train, couponType, total }) } : undefined
  const [voucher, service] = [couponFor(1, voucherCouponId), couponFor(2, serviceCouponId)]
  for (const coupon of [voucher, service]) {
    if (coupon)
      markCouponUsed(coupon.id)
  }
  return { voucher, service }
}

export const returnCoupons = ({ voucher, service }: Readonly<TrainOrderRecord>): void =>
  [voucher, service].forEach(coupon => coupon && markCouponUnused(coupon.id))

/** Refunds an amount of what was paid for an order and its ticket changes, starting with the latest payment. */
export function refundTrainOrderAmount({ customerOrderNo, changes }: Readonly<TrainOrderRecord>, amount: Big.BigSource): void {
  let owed = new Big(amount)
  for (const number of [...changes.map(({ chaNo }) => chaNo).reverse(), customerOrderNo]) {
    const payment = findPayment(number)
    if (payment?.state !== 'paid')
      continue
    const left = new Big(payment.sum).minus(payment.returned)
    const part = owed.gt(left) ? left : owed
    refundPayment(number, part.toString())
    owed = owed.minus(part)
  }
}
