import type { TrainOrderRecord, UsedCoupon } from '../world/trainOrders'
import Big from 'big.js'
import { COUPON_FOR } from '@/wire/bank'
import { returnCoupon, takeCoupon } from '../bank/coupons'
import { paymentBy, refund } from '../bank/payments'

/** Coupons and money that go into tickets and come back out of them */

export const useCoupon = (uid: number, id: number, couponType: 1 | 2, total: string): UsedCoupon =>
  ({ id, price: takeCoupon(uid, id, { type: COUPON_FOR.train, couponType, total }) })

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
