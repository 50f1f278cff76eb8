/*
 * Runs a random shop purchase from order to return, then checks that no order ends half paid.
 * `pay` orders one product, pays the points part first and the cash part after it, and may cancel
 * in between or ask for a return at the end. `check` reads the server's own orders, so it also
 * covers those whose `pay` broke off midway.
 */
import type { Payer, PaymentTrial } from '../../testing'
import { expect } from 'vitest'
import { SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { advanceClock } from '../../../../../server/clock'
import { goods } from '../../../../../server/world/shop/goods'
import { ordersOf } from '../../../../../server/world/shop/orders'

const DAY = 24 * 3600_000

/** Products to buy: one costs money, one costs points, and one costs both. */
const names = ['高温白瓷马克杯 380ml', '茉莉绿茶 随身罐', '晨光手冲咖啡豆 227克']
const pickGoods = (payer: Payer) => {
  const name = payer.choices.oneOf(names)
  // Each name must match a product exactly; otherwise `pay` throws when it destructures the
  // result.
  return goods.all().find(one => one.name === name)!
}

async function getAddressId({ app, user }: Payer): Promise<number> {
  const known = async () => (await app.address.addressList({ page: 1, size: 1 })).data.records.at(0)?.addressId
  const first = await known()
  if (first)
    return first
  await app.address.addressCreate({ consignee: user.name, mobile: '13800000000', province: '浙江省', city: '杭州市', district: '西湖区', address: '文三路1号', isDefault: 1 })
  return (await known())!
}

/** Buys goods, and sometimes cancels or returns them. */
export const trial: PaymentTrial = {
  async pay(payer) {
    const { app, choices } = payer
    const userAddressId = await getAddressId(payer)
    const { id, shopId, skus: [{ skuId, price, scorePrice }], freight } = pickGoods(payer)
    const seen = { totalAmount: price, scorePrice, shippingFee: freight }
    const { data: { orderId } } = await app.order.orderCreate({ shopId, productId: id, skuId, purchaseQuantity: 1, skuInfo: '', sourceType: 'merchant', logisticsId: 11111, orderSource: 'web', userAddressId, ...seen })
    if (Number(scorePrice)) {
      const { data: { gfPriceEnd } } = await app.payment.getGfServiceRate(scorePrice)
      await app.goodsPayment.payGoodsPointsPart([orderId], gfPriceEnd, app.encryption.get_encryption('123456'))
    }
    // Points may have been paid by now, so cancelling here tests that they are given back.
    if (choices.chance(0.1))
      return app.order.orderCancel(orderId)
    // Freight counts as cash: price '0' with freight '5' still needs a payment of '5', while '0'
    // and '0' skips it.
    const cash = String(Number(price) + Number(freight))
    if (Number(cash))
      await payer.payOrder(channel => app.goodsPayment.createGoodsPayment([orderId], cash, channel))
    if (choices.chance(0.2))
      await app.order.orderReturn({ orderId, refundType: 2, refundAmount: price, refundReason: '不想要了', refundImg: '' })
  },
  /** Points and money must either both be taken or both be returned. */
  check({ user }) {
    // The clock moves before the orders are read, so they are judged as they stand two days later.
    advanceClock(2 * DAY)
    for (const order of ordersOf(user.id)) {
      const isBought = order.status === SHOP_ORDER_STATUS.paid && order.payStatus === SHOP_PAY_STATUS.yes
      const isTaken = order.pointsTaken !== undefined || order.cashTaken !== undefined
      // An order with only its points taken is not bought, so it passes only if it was refunded.
      expect(isBought || order.refunded || !isTaken, JSON.stringify(order)).toBe(true)
      expect(isBought && !!order.refunded).toBe(false)
    }
  },
}
