import type { Goods } from '../world/shop/goods'
import { isZeroAmount } from '@/common/amounts'
import { SELLER_APPLICATION_STATUS, SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { now } from '../clock'
import { createGoodsPictureName, VIEW } from '../pictures/goods/goods'
import { Refusal } from '../refusal'
import { goods, shops } from '../world/shop/goods'
import { orders } from '../world/shop/orders'
import { sellerApplications } from '../world/shop/sellers'
import { decideRefundRequest, findOpenRefundRequest, updateShopOrder } from './orders'

/** What sellers and the platform do with orders, goods and applications, to try it out from the `/dev` panel */

export function recordShipment(orderId: number, carrier: string, trackingNo: string): void {
  const order = orders.get(orderId)
  if (order?.status !== SHOP_ORDER_STATUS.paid || order.payStatus !== SHOP_PAY_STATUS.yes)
    throw new Refusal('该订单不能发货')
  updateShopOrder(orderId, { status: SHOP_ORDER_STATUS.shipped, carrier, trackingNo, shippedAt: now() })
}

/**
 * Decides the open refund request of an order: refuses it if there is a `refuseReason`, otherwise refunds the buyer.
 */
export function decideRefundOfOrder(orderId: number, refuseReason?: string): void {
  const openRequest = findOpenRefundRequest(orderId)
  if (!openRequest)
    throw new Refusal('没有待处理的售后')
  decideRefundRequest(openRequest.id, refuseReason)
}

/** Decides an application to open a shop: refuses it if there is a `refuseReason`, otherwise creates an empty shop. */
export function createShopOrRefuseApplication(id: number, refuseReason?: string): void {
  const application = sellerApplications.get(id)
  if (application?.status !== SELLER_APPLICATION_STATUS.waiting)
    throw new Refusal('没有待审核的申请')
  if (refuseReason !== undefined)
    return void sellerApplications.change(id, { status: SELLER_APPLICATION_STATUS.refused, refuseReason })
  const { uid, title, description, telephone, province, city, district, address } = application
  sellerApplications.change(id, { status: SELLER_APPLICATION_STATUS.approved })
  shops.add({ uid, title, description, telephone, province, city, district, address, logo: `/file/goods/${createGoodsPictureName('tote', id, VIEW.head, id)}`, createtime: now() })
}

const PRICE = /^\d{1,7}(?:\.\d{1,2})?$/

export function setPriceOfAllVariants(goodsId: number, price: string, scorePrice: string): void {
  const one = goods.get(goodsId)
  if (!one || !PRICE.test(price) || !PRICE.test(scorePrice) || (isZeroAmount(price) && isZeroAmount(scorePrice)))
    throw new Refusal('价格有误')
  goods.change(goodsId, { skus: one.skus.map(sku => ({ ...sku, price, scorePrice })) })
}

export function setOnSale(goodsId: number, onSale: boolean): void {
  if (!goods.get(goodsId))
    throw new Refusal('商品不存在')
  goods.change(goodsId, { onSale })
}

/** Fills a shop with copies of goods that are on sale in any shop. */
export function addSampleGoods(shopId: number, count: number): void {
  const [shop, samples] = [shops.get(shopId), goods.all().filter(({ onSale }) => onSale)]
  if (!shop)
    throw new Refusal('店铺不存在')
  for (let at = 0; at < count; at++) {
    const { id: _, specs: __, skus: [first], ...sample }: Readonly<Goods> = samples[(at * 17 + shopId) % samples.length]
    const added = goods.add({ ...sample, specs: [], skus: [], shopId, sold: 0, createtime: now() })
    goods.change(added.id, { skus: [{ ...first, skuId: added.id * 100 + 1, specValues: [] }] })
  }
}
