import type { Order } from '../world/shop/orders'
import { isNothing, times, total } from '@/common/sums'
import { PAY_WITHIN_MS, POINTS } from '@/wire/bank'
import { AFTER_SALE, ANSWER_WITHIN_MS, ORDER, PAID } from '@/wire/shop'
import { refund } from '../bank/payments'
import { creditPoints } from '../bank/points'
import { due, now } from '../clock'
import { Refusal } from '../refusal'
import { afterSales, afterSalesOf, orders } from '../world/shop/orders'

/** Points of an order that came to nothing go back after a day. */
const POINTS_BACK_MS = 24 * 3600_000

export const pointsOf = ({ points, quantity }: Readonly<Order>): string => times(points, quantity)
/** Freight is paid in money, whatever the goods cost. */
export const cashOf = ({ cash, quantity, freight }: Readonly<Order>): string => total([times(cash, quantity), freight])

export function changeOrder(id: number, fields: Partial<Omit<Order, 'id'>>): Readonly<Order> {
  return orders.change(id, { ...fields, changetime: now() })
}

/** Points and money are both there, or weren't asked for. */
const isPaid = (order: Readonly<Order>) =>
  (order.pointsTaken !== undefined || isNothing(pointsOf(order))) && (order.cashTaken !== undefined || isNothing(cashOf(order)))

export const isPayable = ({ status, createtime }: Readonly<Order>) => status === ORDER.unpaid && now() < createtime + PAY_WITHIN_MS

/** Refunded orders don't count as sold. */
export const isSold = ({ payStatus }: Readonly<Order>) => payStatus === PAID.yes || payStatus === PAID.afterSale

/** Notes a part of the payment; with both the order goes to the seller. */
export function notePaid(id: number, part: Pick<Order, 'pointsTaken'> | Pick<Order, 'cashTaken' | 'payment'>): void {
  const order = changeOrder(id, part)
  if (isPaid(order))
    changeOrder(id, { status: ORDER.paid, payStatus: PAID.yes })
}

/** Gives back whatever was paid, once: money the way it came, points with their fee. */
export function giveBack({ id, uid, sn, goodsName, refunded, pointsTaken, cashTaken, payment }: Readonly<Order>): void {
  if (refunded)
    return
  if (pointsTaken !== undefined && !isNothing(pointsTaken))
    creditPoints(uid, pointsTaken, { kind: POINTS.mall, title: `退款：${goodsName}`, order: sn })
  if (payment !== undefined && cashTaken !== undefined)
    refund(payment, cashTaken)
  changeOrder(id, { refunded: true })
}

const returnPoints = due('shopPointsBack', (id: number) => {
  const order = orders.get(id)
  if (order?.status === ORDER.cancelled)
    giveBack(order)
})

export function cancelOrder(order: Readonly<Order>): void {
  if (order.status === ORDER.cancelled)
    return
  if (order.status !== ORDER.unpaid)
    throw new Refusal('订单已支付，请申请退款')
  changeOrder(order.id, { status: ORDER.cancelled })
  if (order.pointsTaken !== undefined)
    returnPoints.at(now() + POINTS_BACK_MS, order.id)
}

export const expireOrder = due('shopOrderExpires', (id: number) => {
  const order = orders.get(id)
  if (order?.status === ORDER.unpaid)
    cancelOrder(order)
})

export const openCaseOf = (orderId: number) => afterSalesOf(orderId).find(({ status }) => status === AFTER_SALE.filed || status === AFTER_SALE.waiting)

/** What the seller, or his silence, makes of an application */
export function decideCase(id: number, refuseReason?: string): void {
  const { orderId, status } = afterSales.get(id)!
  if (status !== AFTER_SALE.filed && status !== AFTER_SALE.waiting)
    return
  const refused = refuseReason !== undefined
  afterSales.change(id, { status: refused ? AFTER_SALE.refused : AFTER_SALE.refunded, refuseReason: refuseReason ?? '' })
  const order = changeOrder(orderId, { payStatus: refused ? PAID.yes : PAID.refunded })
  if (!refused)
    giveBack(order)
}

const answerLate = due('afterSaleUnanswered', (id: number) => afterSales.get(id) && decideCase(id))

/** The seller has a day; then the buyer gets his money. */
export const awaitAnswer = (id: number) => answerLate.at(now() + ANSWER_WITHIN_MS, id)
