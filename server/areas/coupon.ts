import type { Routes } from '../kernel'
import type { UserCoupon } from '@/wire/bank'
import { fits, ownCoupons } from '../bank/coupons'
import { givenSum } from '../bank/sums'

const BOOKED = ['couponType', 'price']

export function coupon(route: Routes) {
  /** The user's coupons: those of a kind and state, or those that an order of `price` yuan can take */
  route.post('/coupon/userCouponList', ({ actor, fields }): { content: UserCoupon[], total: number } => {
    const [type, isUse] = [fields.number('type', 0), fields.number('isUse', 0)]
    const isForOrder = BOOKED.every(name => fields.has(name))
    const content = isForOrder
      ? ownCoupons(actor.id).filter(one => fits(one, { type, couponType: fields.number('couponType'), total: givenSum(fields.text('price')) }))
      : ownCoupons(actor.id).filter(one => one.isUse === isUse && (!type || one.type === type))
    return { content, total: content.length }
  })
}
