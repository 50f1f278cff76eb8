import type { CouponKind } from '../bank/coupons'
import type { Routes } from '../kernel'
import type { MallCoupon } from '@/wire/bank'
import { POINTS } from '@/wire/bank'
import { couponKind, couponKinds, giveCoupon } from '../bank/coupons'
import { chargePoints } from '../bank/points'
import { Refusal } from '../refusal'

const shown = ({ id, name, cover, points, left, instructions }: Readonly<CouponKind>): MallCoupon =>
  ({ couponId: id, couponName: name, coverImgPath: cover, gfPrice: points, surplusNum: left, couponSpecies: 0, instructions })

export function pointsMall(route: Routes) {
  route.get('/coupon/getCouponList', ({ fields }): { content: MallCoupon[] } => {
    const wanted = fields.number('type', 0)
    return { content: couponKinds.all().filter(({ type }) => !wanted || type === wanted).map(shown) }
  })
  route.get('/coupon/getCouponDetails', ({ fields }): MallCoupon => shown(couponKind(fields.number('couponId'))))
  route.once.post('/coupon/exchangeCoupon', (call): void => {
    const { id, name, points, left } = couponKind(call.fields.number('couponId'))
    if (left < 1)
      throw new Refusal('数量不足')
    chargePoints(call, points, { kind: POINTS.mall, title: name }, 'totalNum')
    couponKinds.change(id, { left: left - 1 })
    giveCoupon(call.actor.id, id)
  })
}
