import type { OpenedPayment } from '../bank/payments'
import type { SignedInRequest } from '../kernel'
import { MONEY_CATEGORIES } from '@/wire/bank'
import { CHANGE_ORDER_STATUS, TRAIN_ORDER_STATUS, TRAIN_PAYMENT_TYPE } from '@/wire/trains'
import { isPriceUnchanged } from '../bank/amounts'
import { registerPaymentOpener } from '../bank/orderTypes'
import { registerPaymentHandlers, toOpenedPaymentReply } from '../bank/payments'
import { createPriceChangedRefusal } from '../bank/priceChanged'
import { Refusal } from '../refusal'
import { markOrderPaid } from './booking'
import { markChangePaid } from './changes'
import { amountDueForChange, calculateTrainOrderTotal, getOwnTrainOrder, pendingChangeOf } from './orderState'

interface TicketPayment {
  orderNo: string
  /** Number of the ticket change that is paid for; missing when the order itself is paid */
  chaNo?: string
}

function completePayment({ orderNo, chaNo }: TicketPayment): void {
  if (!(chaNo ? markChangePaid(orderNo, chaNo) : markOrderPaid(orderNo)))
    throw new Refusal('订单已关闭')
}

const ticketPayments = registerPaymentHandlers<TicketPayment>('trainTickets', { paid: completePayment })

/** Opens the payment of an order or a ticket change. If nothing is due, completes it at once and returns undefined. */
function openPayment({ actor: { id: uid }, fields }: SignedInRequest, orderType: number): OpenedPayment | undefined {
  const orderNo = fields.text('orderNo')
  /** The price that the app displayed to the user. The payment is refused if the price has changed since. */
  const shown = fields.text('payAmount')
  const order = getOwnTrainOrder(uid, orderNo)
  const change = orderType === TRAIN_PAYMENT_TYPE.change ? pendingChangeOf(order) : undefined
  const isOpen = orderType === TRAIN_PAYMENT_TYPE.change ? change?.status === CHANGE_ORDER_STATUS.unconfirmed : order.status === TRAIN_ORDER_STATUS.unpaid
  if (!isOpen)
    throw new Refusal('订单状态已更新，请刷新后查看')
  const { train } = change ?? order.rides[0]
  const due = change ? amountDueForChange(change) : calculateTrainOrderTotal(order)
  const about = { orderNo, chaNo: change?.chaNo }
  if (!due.eq(0))
    return ticketPayments.open({ uid, sum: due.toString(), title: `${change ? '火车票改签' : '火车票'} ${train.fromStation}-${train.toStation}`, kind: MONEY_CATEGORIES.travel, about, channel: fields.text('paymentType', ''), number: change?.chaNo ?? order.customerOrderNo, shown, until: change?.payLimit ?? order.payLimit })
  if (!isPriceUnchanged(0, shown))
    throw createPriceChangedRefusal()
  completePayment(about)
}

for (const orderType of Object.values(TRAIN_PAYMENT_TYPE)) {
  registerPaymentOpener(orderType, (request) => {
    const opened = openPayment(request, orderType)
    return opened && toOpenedPaymentReply(opened)
  })
}
