import type { OrderReply, PayChannel } from '@/wire/bank'
import { GOODS_ORDER, PAID } from '@/wire/shop'
import { ajax } from './client'
import { orderDetail } from './shop/order'

/** The money part of orders of the shop: one payment covers them all. `payAmount` is what the buyer has seen. */
export const createGoodsPayment = (orderIds: number[], payAmount: string, paymentType: PayChannel): Promise<OrderReply> =>
  ajax<string>({ url: '/aliPay/createPayOrder', method: 'POST', isJson: true, needToken: true, data: { orderType: GOODS_ORDER, orderIds, payAmount, paymentType } })

const arePaid = async (orderIds: number[]) =>
  (await Promise.all(orderIds.map(orderDetail))).every(({ data: { payStatus } }) => payStatus === PAID.yes)
/** The points part. The main server takes it and tells the shop. */
export const payGoodsOrder = (orderIds: number[], gfPricePay: string, payPassword: string) =>
  ajax({ url: '/kvt/payGoodsOrder', method: 'POST', isJson: true, needToken: true, mayBeEmpty: true, makes: { what: `points for goods ${orderIds.join()}`, content: '' }, isDone: () => arePaid(orderIds), data: { orderIds, gfPricePay, payPassword } })
