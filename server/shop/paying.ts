import type { SignedInRequest } from '../kernel'
import type { ShopOrderRecord } from '../world/shop/orders'
import { addAmounts, isGreaterAmount, isZeroAmount } from '@/common/amounts'
import { MONEY_CATEGORIES, PAYMENT_DEADLINE_MS, POINTS_CATEGORIES } from '@/wire/bank'
import { GOODS_ORDER } from '@/wire/shop'
import { divideByPrices, formatAmount } from '../bank/amounts'
import { registerPaymentOpener } from '../bank/orderTypes'
import { refundPayment, registerPaymentHandlers, toOpenedPaymentReply } from '../bank/payments'
import { verifyPasswordAndChargePoints } from '../bank/points'
import { Refusal } from '../refusal'
import { orders } from '../world/shop/orders'
import { cashPriceOfOrder, isPayable, pointsPriceOfOrder, recordPaymentAndUpdateStatus } from './orders'

const paymentTitleOf = ([{ goodsName }, ...more]: readonly Readonly<ShopOrderRecord>[]) => more.length ? `${goodsName} 等${more.length + 1}件商品` : goodsName
const totalCashPriceOf = (given: readonly Readonly<ShopOrderRecord>[]) => addAmounts(given.map(cashPriceOfOrder))

/** Returns the orders that the request wants to pay. Throws unless all of them belong to the user and can be paid. */
function getPayableOrders({ actor, fields }: SignedInRequest): Readonly<ShopOrderRecord>[] {
  const requestedOrders = fields.ids('orderIds').flatMap(id => orders.get(id) ?? [])
  if (!requestedOrders.length || requestedOrders.some(({ uid }) => uid !== actor.id))
    throw new Refusal('订单不存在')
  if (!requestedOrders.every(isPayable))
    throw new Refusal('订单已支付或已关闭')
  return requestedOrders
}

const needsPoints = (order: Readonly<ShopOrderRecord>) => order.pointsTaken === undefined && !isZeroAmount(pointsPriceOfOrder(order))

/**
 * Charges what the orders cost in points, plus the fee for paying with points; what they cost in money is paid
 * separately. Each order records how much was paid for it, so that nothing is charged twice and refunds are complete.
 */
export function chargePointsPartOfOrders(request: SignedInRequest): void {
  const ordersToPay = getPayableOrders(request).filter(needsPoints)
  if (!ordersToPay.length)
    return
  const prices = ordersToPay.map(pointsPriceOfOrder)
  const price = addAmounts(prices)
  const { sum } = verifyPasswordAndChargePoints(request, price, { kind: POINTS_CATEGORIES.mall, title: paymentTitleOf(ordersToPay), order: ordersToPay[0].sn })
  const fees = divideByPrices(addAmounts([sum.replace('-', ''), `-${price}`]), prices)
  ordersToPay.forEach(({ id }, at) => recordPaymentAndUpdateStatus(id, { pointsTaken: addAmounts([prices[at], formatAmount(fees[at])]) }))
}

const goodsPayments = registerPaymentHandlers<number[]>('goods', {
  /** Records the payment for each order. Refunds the share of orders that were paid or cancelled in the meantime. */
  paid(ids, { number }) {
    const all = ids.map(id => orders.get(id)!)
    const payableOrders = all.filter(order => isPayable(order) && order.cashTaken === undefined)
    if (!payableOrders.length)
      throw new Refusal('订单已关闭')
    payableOrders.forEach(order => recordPaymentAndUpdateStatus(order.id, { cashTaken: cashPriceOfOrder(order), payment: number }))
    const otherOrders = all.filter(order => !payableOrders.includes(order))
    const excessAmount = totalCashPriceOf(otherOrders)
    if (isGreaterAmount(excessAmount, 0))
      refundPayment(number, excessAmount, paymentTitleOf(otherOrders))
  },
})

export function openCashPayment(given: readonly Readonly<ShopOrderRecord>[], channel: string, shown?: string) {
  if (given.some(needsPoints))
    throw new Refusal('请先完成工分兑换')
  return goodsPayments.open({
    uid: given[0].uid,
    sum: totalCashPriceOf(given),
    title: paymentTitleOf(given),
    kind: MONEY_CATEGORIES.shopping,
    about: given.map(({ id }) => id),
    channel,
    shown,
    until: Math.min(...given.map(({ createtime }) => createtime)) + PAYMENT_DEADLINE_MS,
  })
}

registerPaymentOpener(GOODS_ORDER, (request) => {
  const { fields } = request
  return toOpenedPaymentReply(openCashPayment(getPayableOrders(request), fields.text('paymentType'), fields.has('payAmount') ? fields.text('payAmount') : undefined))
})
