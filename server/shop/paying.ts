import type { Call } from '../kernel'
import type { Order } from '../world/shop/orders'
import { isMore, isNothing, total } from '@/common/sums'
import { MONEY, PAY_WITHIN_MS, POINTS } from '@/wire/bank'
import { GOODS_ORDER } from '@/wire/shop'
import { paysOrders } from '../bank/orderTypes'
import { answerWith, paymentsFor, refund } from '../bank/payments'
import { chargePoints } from '../bank/points'
import { Refusal } from '../refusal'
import { orders } from '../world/shop/orders'
import { cashOf, isPayable, notePaid, pointsOf } from './orders'

const titleOf = ([{ goodsName }, ...more]: readonly Readonly<Order>[]) => more.length ? `${goodsName} 等${more.length + 1}件商品` : goodsName
const sumOfCash = (given: readonly Readonly<Order>[]) => total(given.map(cashOf))

/** The actor's orders that one payment is for. All of them can still be paid, or none is. */
function named({ actor, fields }: Call): Readonly<Order>[] {
  const found = fields.ids('orderIds').flatMap(id => orders.get(id) ?? [])
  if (!found.length || found.some(({ uid }) => uid !== actor.id))
    throw new Refusal('订单不存在')
  if (!found.every(isPayable))
    throw new Refusal('订单已支付或已关闭')
  return found
}

const needsPoints = (order: Readonly<Order>) => order.pointsTaken === undefined && !isNothing(pointsOf(order))

/** Takes the points, fee included. An order notes its share, so that they are never taken twice and go back whole. */
export function payPoints(call: Call): void {
  const open = named(call).filter(needsPoints)
  if (!open.length)
    return
  const price = total(open.map(pointsOf))
  const { sum } = chargePoints(call, price, { kind: POINTS.mall, title: titleOf(open), order: open[0].sn })
  let fee = total([sum.replace('-', ''), `-${price}`])
  for (const order of open) {
    notePaid(order.id, { pointsTaken: total([pointsOf(order), fee]) })
    fee = '0'
  }
}

const payments = paymentsFor<number[]>('goods', {
  /** What was paid for an order that can't be paid any more goes back. */
  paid(ids, { number }) {
    const all = ids.map(id => orders.get(id)!)
    const open = all.filter(order => isPayable(order) && order.cashTaken === undefined)
    if (!open.length)
      throw new Refusal('订单已关闭')
    open.forEach(order => notePaid(order.id, { cashTaken: cashOf(order), payment: number }))
    const unwanted = sumOfCash(all.filter(order => !open.includes(order)))
    if (isMore(unwanted, 0))
      refund(number, unwanted)
  },
})

export function openPayment(given: readonly Readonly<Order>[], channel: string, shown?: string) {
  if (given.some(needsPoints))
    throw new Refusal('请先完成工分兑换')
  return payments.open({
    uid: given[0].uid,
    sum: sumOfCash(given),
    title: titleOf(given),
    kind: MONEY.shopping,
    about: given.map(({ id }) => id),
    channel,
    shown,
    until: Math.min(...given.map(({ createtime }) => createtime)) + PAY_WITHIN_MS,
  })
}

paysOrders(GOODS_ORDER, (call) => {
  const { fields } = call
  return answerWith(openPayment(named(call), fields.text('paymentType'), fields.has('payAmount') ? fields.text('payAmount') : undefined))
})
