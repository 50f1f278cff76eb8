import type { Routes } from '../kernel'
import type { UserCoupon } from '@/wire/bank'
import { ensurePositiveAmount } from '../bank/amounts'
import { isCouponUsableForOrder, ownCoupons } from '../bank/coupons'

const ORDER_FIELDS = ['couponType', 'price']

export function ownCouponRoutes(route: Routes) {
  /**
   * Returns the user's coupons: with `couponType` and `price`, those that are usable for an order of that price in
   * yuan, otherwise those of one kind and state.
   */
  route.post('/coupon/userCouponList', ({ actor, fields }): { content: UserCoupon[], total: number } => {
    const [type, isUse] = [fields.number('type', 0), fields.number('isUse', 0)]
    const isForOrder = ORDER_FIELDS.every(name => fields.has(name))
    const content = isForOrder
      ? ownCoupons(actor.id).filter(one => isCouponUsableForOrder(one, { type, couponType: fields.number('couponType'), total: ensurePositiveAmount(fields.text('price')) }))
      : ownCoupons(actor.id).filter(one => one.isUse === isUse && (!type || one.type === type))
    return { content, total: content.length }
  })
}
