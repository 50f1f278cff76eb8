import { DAY_MS } from '@/common/time/time'
import { coupons, couponTemplates, giveCoupon } from '../bank/coupons'
import { now } from '../clock'

const NOTES = '1. 每笔订单限用一张，不可与其他优惠同享。\n2. 下单时在“优惠券”中选择，订单取消或出票失败后自动退回。\n3. 请在有效期内使用，过期作废，工分不退。'
const COVERS = { 1: 'train', 2: 'plane', 3: 'hotel' }

/**
 * Creates the coupons of the points mall and gives the first user some. Seven check-ins in a row also earn the first
 * kind.
 */
export function seedCoupons(): void {
  const kinds: [name: string, type: 1 | 2 | 3, couponType: 1 | 2, points: string, price: string, reach: string, left: number][] = [
    ['火车票5元代金券', 1, 1, '20', '5', '50', 86],
    ['火车票20元代金券', 1, 1, '75.5', '20', '200', 12],
    ['火车票服务券', 1, 2, '8', '10', '0', 230],
    ['机票30元代金券', 2, 1, '110', '30', '400', 40],
    ['机票服务券', 2, 2, '12', '15', '0', 0],
    ['酒店50元代金券', 3, 1, '180', '50', '300', 25],
    ['酒店10元代金券', 3, 1, '38', '10', '100', 64],
  ]
  for (const [name, type, couponType, points, price, reach, left] of kinds)
    couponTemplates.add({ name, type, couponType, points, price, reach, left, cover: `/static/coupon/${COVERS[type]}.svg`, instructions: NOTES, days: 30 })
  giveCoupon(1, 1)
  giveCoupon(1, 3)
  coupons.change(giveCoupon(1, 6).id, { used: true })
  coupons.change(giveCoupon(1, 4).id, { until: now() - DAY_MS })
}
