import type { Order } from '../world/shop/orders'
import { addAmounts, isZeroAmount, multiplyAmount } from '@/common/amounts'
import { PAYMENT_DEADLINE_MS, POINTS_CATEGORIES } from '@/wire/bank'
import { AFTER_SALE_STATUS, REFUND_DEADLINE_MS, SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { refundPayment } from '../bank/payments'
import { refundPoints } from '../bank/points'
import { defineScheduledJob, now } from '../clock'
import { Refusal } from '../refusal'
import { afterSales, afterSalesOf, orders } from '../world/shop/orders'

/** Points paid for a cancelled order are refunded after a day. */
const POINTS_REFUND_DELAY_MS = 24 * 3600_000

export const pointsPriceOf = ({ points, quantity }: Readonly<Order>): string => multiplyAmount(points, quantity)
/** The money to pay for an order, including shipping */
export const cashPriceOf = ({ cash, quantity, freight }: Readonly<Order>): string => addAmounts([multiplyAmount(cash, quantity), freight])

export function changeOrder(id: number, fields: Partial<Omit<Order, 'id'>>): Readonly<Order> {
  return orders.change(id, { ...fields, changetime: now() })
}

/** Whether both points and money are paid, as far as the order needs them */
const isPaid = (order: Readonly<Order>) =>
  (order.pointsTaken !== undefined || isZeroAmount(pointsPriceOf(order))) && (order.cashTaken !== undefined || isZeroAmount(cashPriceOf(order)))

export const isPayable = ({ status, createtime }: Readonly<Order>) => status === SHOP_ORDER_STATUS.unpaid && now() < createtime + PAYMENT_DEADLINE_MS

/** Refunded orders don't count as sold. */
export const countsAsSold = ({ payStatus }: Readonly<Order>) => payStatus === SHOP_PAY_STATUS.yes || payStatus === SHOP_PAY_STATUS.afterSale

/** Records that points or money were paid. When both are complete, the order goes to the seller. */
export function recordPayment(id: number, part: Pick<Order, 'pointsTaken'> | Pick<Order, 'cashTaken' | 'payment'>): void {
  const order = changeOrder(id, part)
  if (isPaid(order))
    changeOrder(id, { status: SHOP_ORDER_STATUS.paid, payStatus: SHOP_PAY_STATUS.yes })
}

/** Refunds points and money of an order, once. */
export function refundOrder({ id, uid, sn, goodsName, refunded, pointsTaken, cashTaken, payment }: Readonly<Order>): void {
  if (refunded)
    return
  if (pointsTaken !== undefined && !isZeroAmount(pointsTaken))
    refundPoints(uid, pointsTaken, { kind: POINTS_CATEGORIES.mall, title: `退款：${goodsName}`, order: sn })
  if (payment !== undefined && cashTaken !== undefined)
    refundPayment(payment, cashTaken)
  changeOrder(id, { refunded: true })
}

const pointsRefund = defineScheduledJob('shopPointsBack', (id: number) => {
  const order = orders.get(id)
  if (order?.status === SHOP_ORDER_STATUS.cancelled)
    refundOrder(order)
})

export function cancelOrder(order: Readonly<Order>): void {
  if (order.status === SHOP_ORDER_STATUS.cancelled)
    return
  if (order.status !== SHOP_ORDER_STATUS.unpaid)
    throw new Refusal('订单已支付，请申请退款')
  changeOrder(order.id, { status: SHOP_ORDER_STATUS.cancelled })
  if (order.pointsTaken !== undefined)
    pointsRefund.scheduleAt(now() + POINTS_REFUND_DELAY_MS, order.id)
}

export const orderExpiry = defineScheduledJob('shopOrderExpires', (id: number) => {
  const order = orders.get(id)
  if (order?.status === SHOP_ORDER_STATUS.unpaid)
    cancelOrder(order)
})

export const openAfterSaleOf = (orderId: number) => afterSalesOf(orderId).find(({ status }) => status === AFTER_SALE_STATUS.filed || status === AFTER_SALE_STATUS.waiting)

/** Accepts or refuses a refund request. Also called when the seller doesn't answer in time. */
export function decideRefundRequest(id: number, refuseReason?: string): void {
  const { orderId, status } = afterSales.get(id)!
  if (status !== AFTER_SALE_STATUS.filed && status !== AFTER_SALE_STATUS.waiting)
    return
  const refused = refuseReason !== undefined
  afterSales.change(id, { status: refused ? AFTER_SALE_STATUS.refused : AFTER_SALE_STATUS.refunded, refuseReason: refuseReason ?? '' })
  const order = changeOrder(orderId, { payStatus: refused ? SHOP_PAY_STATUS.yes : SHOP_PAY_STATUS.refunded })
  if (!refused)
    refundOrder(order)
}

const answerDeadline = defineScheduledJob('afterSaleUnanswered', (id: number) => afterSales.get(id) && decideRefundRequest(id))

/** If the seller doesn't answer within a day, the buyer gets the refund. */
export const scheduleAutomaticRefund = (id: number) => answerDeadline.scheduleAt(now() + REFUND_DEADLINE_MS, id)
