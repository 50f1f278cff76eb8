import type { ShopOrderRecord } from '../world/shop/orders'
import { addAmounts, isZeroAmount, multiplyAmount } from '@/common/amounts'
import { PAYMENT_DEADLINE_MS, POINTS_CATEGORIES } from '@/wire/bank'
import { AFTER_SALE_STATUS, REFUND_DEADLINE_MS, SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { refundPayment } from '../bank/payments'
import { creditPoints } from '../bank/points'
import { defineDelayedJob, now } from '../clock'
import { Refusal } from '../refusal'
import { afterSales, afterSalesOf, orders } from '../world/shop/orders'

/** Points paid for an order that is then cancelled are refunded a day later, as the app tells the buyer. */
const POINTS_REFUND_DELAY_MS = 24 * 3600_000

/** The points to pay for an order, in addition to the money */
export const pointsPriceOfOrder = ({ points, quantity }: Readonly<ShopOrderRecord>): string => multiplyAmount(points, quantity)
/** The money to pay for an order, including shipping */
export const cashPriceOfOrder = ({ cash, quantity, freight }: Readonly<ShopOrderRecord>): string => addAmounts([multiplyAmount(cash, quantity), freight])

export function updateShopOrder(id: number, fields: Partial<Omit<ShopOrderRecord, 'id'>>): Readonly<ShopOrderRecord> {
  return orders.change(id, { ...fields, changetime: now() })
}

/** Whether everything is paid that the order costs in points and in money */
const isFullyPaid = (order: Readonly<ShopOrderRecord>) =>
  (order.pointsTaken !== undefined || isZeroAmount(pointsPriceOfOrder(order))) && (order.cashTaken !== undefined || isZeroAmount(cashPriceOfOrder(order)))

export const isPayable = ({ status, createtime }: Readonly<ShopOrderRecord>) => status === SHOP_ORDER_STATUS.unpaid && now() < createtime + PAYMENT_DEADLINE_MS

/** Paid orders count as sold until they are refunded. */
export const countsAsSold = ({ payStatus }: Readonly<ShopOrderRecord>) => payStatus === SHOP_PAY_STATUS.yes || payStatus === SHOP_PAY_STATUS.afterSale

/** Records that an order's price in points or in money was paid. Once both are, the order goes to the seller. */
export function recordPaymentAndUpdateStatus(id: number, part: Pick<ShopOrderRecord, 'pointsTaken'> | Pick<ShopOrderRecord, 'cashTaken' | 'payment'>): void {
  const order = updateShopOrder(id, part)
  if (isFullyPaid(order))
    updateShopOrder(id, { status: SHOP_ORDER_STATUS.paid, payStatus: SHOP_PAY_STATUS.yes })
}

/** Refunds the points and money paid for an order, unless that was done before. Leaves its status to the caller. */
export function refundPointsAndCash({ id, uid, sn, goodsName, refunded, pointsTaken, cashTaken, payment }: Readonly<ShopOrderRecord>): void {
  if (refunded)
    return
  if (pointsTaken !== undefined && !isZeroAmount(pointsTaken))
    creditPoints(uid, pointsTaken, { kind: POINTS_CATEGORIES.mall, title: `退款：${goodsName}`, order: sn })
  if (payment !== undefined && cashTaken !== undefined)
    refundPayment(payment, cashTaken, goodsName)
  updateShopOrder(id, { refunded: true })
}

const pointsRefund = defineDelayedJob('shopPointsBack', (id: number) => {
  const order = orders.get(id)
  if (order?.status === SHOP_ORDER_STATUS.cancelled)
    refundPointsAndCash(order)
})

export function cancelUnpaidShopOrder(order: Readonly<ShopOrderRecord>): void {
  if (order.status === SHOP_ORDER_STATUS.cancelled)
    return
  if (order.status !== SHOP_ORDER_STATUS.unpaid)
    throw new Refusal('订单已支付，请申请退款')
  updateShopOrder(order.id, { status: SHOP_ORDER_STATUS.cancelled })
  if (order.pointsTaken !== undefined)
    pointsRefund.scheduleAt(now() + POINTS_REFUND_DELAY_MS, order.id)
}

export const orderExpiry = defineDelayedJob('shopOrderExpires', (id: number) => {
  const order = orders.get(id)
  if (order?.status === SHOP_ORDER_STATUS.unpaid)
    cancelUnpaidShopOrder(order)
})

export const findOpenRefundRequest = (orderId: number) => afterSalesOf(orderId).find(({ status }) => status === AFTER_SALE_STATUS.filed || status === AFTER_SALE_STATUS.waiting)

/** Refuses an open refund request if there is a `refuseReason`; otherwise accepts it and refunds the order. */
export function decideRefundRequest(id: number, refuseReason?: string): void {
  const { orderId, status } = afterSales.get(id)!
  if (status !== AFTER_SALE_STATUS.filed && status !== AFTER_SALE_STATUS.waiting)
    return
  const refused = refuseReason !== undefined
  afterSales.change(id, { status: refused ? AFTER_SALE_STATUS.refused : AFTER_SALE_STATUS.refunded, refuseReason: refuseReason ?? '' })
  const order = updateShopOrder(orderId, { payStatus: refused ? SHOP_PAY_STATUS.yes : SHOP_PAY_STATUS.refunded })
  if (!refused)
    refundPointsAndCash(order)
}

const answerDeadline = defineDelayedJob('afterSaleUnanswered', (id: number) => afterSales.get(id) && decideRefundRequest(id))

/** Refunds the buyer after a day, unless the seller answers the refund request before. */
export const scheduleAutomaticRefund = (id: number) => answerDeadline.scheduleAt(now() + REFUND_DEADLINE_MS, id)
