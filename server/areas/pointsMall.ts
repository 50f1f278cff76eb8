/*
 * Lists the coupons of the points mall and exchanges points for them. Templates hold the price and
 * the remaining stock; an exchange charges the user, lowers the stock and then hands out the
 * coupon.
 */
import type { CouponTemplate } from '../bank/coupons'
import type { Routes } from '../kernel'
import type { MallCoupon } from '@/wire/bank'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { couponTemplates, getCouponTemplate, giveCoupon } from '../bank/coupons'
import { verifyPasswordAndChargePoints } from '../bank/points'
import { Refusal } from '../refusal'

const toMallCoupon = ({ id, name, cover, points, left, instructions }: Readonly<CouponTemplate>): MallCoupon =>
  ({ couponId: id, couponName: name, coverImgPath: cover, gfPrice: points, surplusNum: left, couponSpecies: 0, instructions })

export function pointsMallCouponRoutes(route: Routes) {
  route.get('/coupon/getCouponList', ({ fields }): { content: MallCoupon[] } => {
    const selectedType = fields.number('type', 0)
    // A type of 0, which is also the default, selects every template.
    return { content: couponTemplates.all().filter(({ type }) => !selectedType || type === selectedType).map(toMallCoupon) }
  })
  route.get('/coupon/getCouponDetails', ({ fields }): MallCoupon => toMallCoupon(getCouponTemplate(fields.number('couponId'))))
  route.once.post('/coupon/exchangeCoupon', (request): void => {
    const { id, name, points, left } = getCouponTemplate(request.fields.number('couponId'))
    // Stock is checked before charging, so nobody pays for a coupon that has run out. The handler
    // never awaits, so `left` is still current when it is written back: with 1 left, this exchange
    // stores 0 and the next is refused.
    if (left < 1)
      throw new Refusal('数量不足')
    verifyPasswordAndChargePoints(request, points, { kind: POINTS_CATEGORIES.mall, title: name }, 'totalNum')
    couponTemplates.change(id, { left: left - 1 })
    giveCoupon(request.actor.id, id)
  })
}
