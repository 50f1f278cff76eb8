import type { Goods } from '../world/shop/goods'
import { isNothing } from '@/common/sums'
import { APPLICATION, ORDER, PAID } from '@/wire/shop'
import { now } from '../clock'
import { goodsPicture, SHOT } from '../pictures/goods/goods'
import { Refusal } from '../refusal'
import { goods, shops } from '../world/shop/goods'
import { orders } from '../world/shop/orders'
import { applications } from '../world/shop/sellers'
import { changeOrder, decideCase, openCaseOf } from './orders'

/** What sellers do, and who decides about them */
export function ship(orderId: number, carrier: string, trackingNo: string): void {
  const order = orders.get(orderId)
  if (order?.status !== ORDER.paid || order.payStatus !== PAID.yes)
    throw new Refusal('该订单不能发货')
  changeOrder(orderId, { status: ORDER.shipped, carrier, trackingNo, shippedAt: now() })
}

/** With a reason it is refused. */
export function decideRefund(orderId: number, refuseReason?: string): void {
  const open = openCaseOf(orderId)
  if (!open)
    throw new Refusal('没有待处理的售后')
  decideCase(open.id, refuseReason)
}

/** An approved application makes a shop, which is still empty. */
export function decideApplication(id: number, refuseReason?: string): void {
  const application = applications.get(id)
  if (application?.status !== APPLICATION.waiting)
    throw new Refusal('没有待审核的申请')
  if (refuseReason !== undefined)
    return void applications.change(id, { status: APPLICATION.refused, refuseReason })
  const { uid, title, description, telephone, province, city, district, address } = application
  applications.change(id, { status: APPLICATION.approved })
  shops.add({ uid, title, description, telephone, province, city, district, address, logo: `/file/goods/${goodsPicture('tote', id, SHOT.head, id)}`, createtime: now() })
}

const PRICE = /^\d{1,7}(?:\.\d{1,2})?$/

/** Every specification costs the same then. */
export function setPrice(goodsId: number, price: string, scorePrice: string): void {
  const one = goods.get(goodsId)
  if (!one || !PRICE.test(price) || !PRICE.test(scorePrice) || (isNothing(price) && isNothing(scorePrice)))
    throw new Refusal('价格有误')
  goods.change(goodsId, { skus: one.skus.map(sku => ({ ...sku, price, scorePrice })) })
}

export function setOnSale(goodsId: number, onSale: boolean): void {
  if (!goods.get(goodsId))
    throw new Refusal('商品不存在')
  goods.change(goodsId, { onSale })
}

/** Fills a shop with copies of goods that others sell. */
export function stock(shopId: number, count: number): void {
  const [shop, samples] = [shops.get(shopId), goods.all().filter(({ onSale }) => onSale)]
  if (!shop)
    throw new Refusal('店铺不存在')
  for (let at = 0; at < count; at++) {
    const { id: _, specs: __, skus: [first], ...sample }: Readonly<Goods> = samples[(at * 17 + shopId) % samples.length]
    const added = goods.add({ ...sample, specs: [], skus: [], shopId, sold: 0, createtime: now() })
    goods.change(added.id, { skus: [{ ...first, skuId: added.id * 100 + 1, specValues: [] }] })
  }
}
