import type { SignedInRequest } from '../kernel'
import type { Order } from '../world/shop/orders'
import { addAmounts, isGreaterAmount, isZeroAmount } from '@/common/amounts'
import { MONEY_CATEGORIES, PAYMENT_DEADLINE_MS, POINTS_CATEGORIES } from '@/wire/bank'
import { GOODS_ORDER } from '@/wire/shop'
import { registerOrderType } from '../bank/orderTypes'
import { refundPayment, registerPaymentArea, toOrderReply } from '../bank/payments'
import { payWithPoints } from '../bank/points'
import { Refusal } from '../refusal'
import { orders } from '../world/shop/orders'
import { cashPriceOf, isPayable, pointsPriceOf, recordPayment } from './orders'

const paymentTitleOf = ([{ goodsName }, ...more]: readonly Readonly<Order>[]) => more.length ? `${goodsName} 等${more.length + 1}件商品` : goodsName
const totalCashPriceOf = (given: readonly Readonly<Order>[]) => addAmounts(given.map(cashPriceOf))

/** The orders that the request wants to pay. Throws unless they all belong to the user and can be paid. */
function getPayableOrders({ actor, fields }: SignedInRequest): Readonly<Order>[] {
  const found = fields.ids('orderIds').flatMap(id => orders.get(id) ?? [])
  if (!found.length || found.some(({ uid }) => uid !== actor.id))
    throw new Refusal('订单不存在')
  if (!found.every(isPayable))
    throw new Refusal('订单已支付或已关闭')
  return found
}

const needsPoints = (order: Readonly<Order>) => order.pointsTaken === undefined && !isZeroAmount(pointsPriceOf(order))

/**
 * Pays the points part of orders, plus the fee. Each order records its share, so that it's charged only once and
 * refunded in full.
 */
export function payOrdersWithPoints(request: SignedInRequest): void {
  const open = getPayableOrders(request).filter(needsPoints)
  if (!open.length)
    return
  const price = addAmounts(open.map(pointsPriceOf))
  const { sum } = payWithPoints(request, price, { kind: POINTS_CATEGORIES.mall, title: paymentTitleOf(open), order: open[0].sn })
  let fee = addAmounts([sum.replace('-', ''), `-${price}`])
  for (const order of open) {
    recordPayment(order.id, { pointsTaken: addAmounts([pointsPriceOf(order), fee]) })
    fee = '0'
  }
}

const goodsPayments = registerPaymentArea<number[]>('goods', {
  /** Refunds the part for orders that can't be paid any more. */
  paid(ids, { number }) {
    const all = ids.map(id => orders.get(id)!)
    const open = all.filter(order => isPayable(order) && order.cashTaken === undefined)
    if (!open.length)
      throw new Refusal('订单已关闭')
    open.forEach(order => recordPayment(order.id, { cashTaken: cashPriceOf(order), payment: number }))
    const unwanted = totalCashPriceOf(all.filter(order => !open.includes(order)))
    if (isGreaterAmount(unwanted, 0))
      refundPayment(number, unwanted)
  },
})

export function openCashPayment(given: readonly Readonly<Order>[], channel: string, shown?: string) {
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

registerOrderType(GOODS_ORDER, (request) => {
  const { fields } = request
  return toOrderReply(openCashPayment(getPayableOrders(request), fields.text('paymentType'), fields.has('payAmount') ? fields.text('payAmount') : undefined))
})
