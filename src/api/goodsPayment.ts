import type { OrderReply, PaymentMethod } from '@/wire/bank'
import { GOODS_ORDER, SHOP_PAY_STATUS } from '@/wire/shop'
import { ajax } from './client'
import { orderDetail } from './shop/order'

/** Creates one payment for the money part of several shop orders. `payAmount` is the total that the buyer has seen. */
export const createGoodsPayment = (orderIds: number[], payAmount: string, paymentType: PaymentMethod): Promise<OrderReply> =>
  ajax<string>({ url: '/aliPay/createPayOrder', method: 'POST', isJson: true, needToken: true, data: { orderType: GOODS_ORDER, orderIds, payAmount, paymentType } })

/** Whether the points for shop orders are paid. An order that also costs money may still be unpaid then. */
const arePointsPaid = async (orderIds: number[]) =>
  (await Promise.all(orderIds.map(orderDetail))).every(({ data: { payStatus, scorePaid } }) => scorePaid || payStatus === SHOP_PAY_STATUS.yes)
/** Pays the part of shop orders that costs points. The main server charges the points and informs the shop. */
export const payGoodsPointsPart = (orderIds: number[], gfPricePay: string, payPassword: string) =>
  ajax({ url: '/kvt/payGoodsOrder', method: 'POST', isJson: true, needToken: true, mayBeEmpty: true, makes: { what: `points for goods ${orderIds.join()}`, content: '' }, isDone: () => arePointsPaid(orderIds), data: { orderIds, gfPricePay, payPassword } })
