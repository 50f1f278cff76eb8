import type { TrainOrderRecord, UsedCoupon } from '../world/trains'
import type { TrainOrderRequest } from '@/wire/trains'
import Big from 'big.js'
import { COUPON_FOR } from '@/wire/bank'
import { returnCoupon, useUpCoupon, worthOf } from '../bank/coupons'
import { paymentBy, refund } from '../bank/payments'

/** Coupons and money that go into tickets and come back out of them */

/** All coupons that somebody has chosen fit his order, or none of them is used up. */
export function useCoupons(uid: number, { voucherCouponId, serviceCouponId }: Pick<TrainOrderRequest, 'voucherCouponId' | 'serviceCouponId'>, total: string): Pick<TrainOrderRecord, 'voucher' | 'service'> {
  const couponFor = (couponType: 1 | 2, id?: number): UsedCoupon | undefined =>
    id ? { id, price: worthOf(uid, id, { type: COUPON_FOR.train, couponType, total }) } : undefined
  const [voucher, service] = [couponFor(1, voucherCouponId), couponFor(2, serviceCouponId)]
  for (const coupon of [voucher, service]) {
    if (coupon)
      useUpCoupon(coupon.id)
  }
  return { voucher, service }
}

export const giveBackCoupons = ({ voucher, service }: Readonly<TrainOrderRecord>): void =>
  [voucher, service].forEach(coupon => coupon && returnCoupon(coupon.id))

/** Money goes back the way it came, what was paid last first. Nothing was paid for free tickets. */
export function giveBack({ customerOrderNo, changes }: Readonly<TrainOrderRecord>, amount: Big.BigSource): void {
  let owed = new Big(amount)
  for (const number of [...changes.map(({ chaNo }) => chaNo).reverse(), customerOrderNo]) {
    const payment = paymentBy(number)
    if (payment?.state !== 'paid')
      continue
    const left = new Big(payment.sum).minus(payment.returned)
    const part = owed.gt(left) ? left : owed
    refund(number, part.toString())
    owed = owed.minus(part)
  }
}
