import type { Routes } from '../kernel'
import type { UserCoupon } from '@/wire/bank'
import { parseAmount } from '../bank/amounts'
import { isCouponUsable, ownCoupons } from '../bank/coupons'

const ORDER_FIELDS = ['couponType', 'price']

export function couponRoutes(route: Routes) {
  /** Returns the user's coupons: either of one kind and state, or those usable for an order of `price` yuan. */
  route.post('/coupon/userCouponList', ({ actor, fields }): { content: UserCoupon[], total: number } => {
    const [type, isUse] = [fields.number('type', 0), fields.number('isUse', 0)]
    const isForOrder = ORDER_FIELDS.every(name => fields.has(name))
    const content = isForOrder
      ? ownCoupons(actor.id).filter(one => isCouponUsable(one, { type, couponType: fields.number('couponType'), total: parseAmount(fields.text('price')) }))
      : ownCoupons(actor.id).filter(one => one.isUse === isUse && (!type || one.type === type))
    return { content, total: content.length }
  })
}
