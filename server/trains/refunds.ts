import type { Ride, TicketChange } from '../world/trains'
import type { Order } from './orderState'
import { TRAIN_ORDER_STATUS } from '@/wire/trains'
import { defineScheduledJob } from '../clock'
import { Refusal } from '../refusal'
import { trainOrders, trainOrdersOf } from '../world/trains'
import { consumeSimulatedFailure, nextStepTime, setStatusOfTickets, updateOrder } from './orderState'
import { refundOrder } from './refundPayments'
import { TICKET } from './states'
import { calculateRefund, hasDeparted, isSeatHeld, isTicketReturnable, sumAmounts, ticketsOf } from './tickets'

/** Returning tickets. The fees are defined in `@/wire/trainTicketRules`. */

const withStatus = (order: Order, numbers: string[], status: number) =>
  ({ rides: setStatusOfTickets(order.rides, numbers, status), changes: setStatusOfTickets(order.changes, numbers, status) as TicketChange[] })

interface PendingRefund {
  order: number
  numbers: string[]
  back: string
}

const refundCompletion = defineScheduledJob('ticketsRefunded', ({ order: id, numbers, back }: PendingRefund) => {
  const order = trainOrders.get(id)
  if (!order)
    return
  if (consumeSimulatedFailure('refund'))
    return updateOrder(order, withStatus(order, numbers, TICKET.notRefunded))
  refundOrder(order, back)
  const fields = withStatus(order, numbers, TICKET.refunded)
  const isLeft = ticketsOf({ ...order, ...fields }).some(isSeatHeld)
  updateOrder(order, { ...fields, ...!isLeft && { status: TRAIN_ORDER_STATUS.returned } })
})

interface TicketReturn {
  passengerIds: number[]
  /** Selects the tickets, because passengers of a round trip have two. */
  ticketNos: string[]
  chaNo?: string
}

export function returnTickets(uid: number, customerOrderNo: string, { passengerIds, ticketNos, chaNo }: TicketReturn): void {
  const order = trainOrdersOf(uid).find(one => one.customerOrderNo === customerOrderNo)
  if (!order)
    throw new Refusal('订单不存在')
  const rides: Ride[] = chaNo ? order.changes.filter(one => one.chaNo === chaNo) : order.rides
  const all = rides.flatMap(ride => ride.tickets.map(ticket => ({ ride, ticket })))
  const ofPassenger = (id: number) => {
    const own = all.filter(({ ticket }) => ticket.passengerId === id)
    return own.find(({ ticket }) => isTicketReturnable(ticket)) ?? own[0]
  }
  const selected = ticketNos.length ? all.filter(({ ticket }) => ticketNos.includes(ticket.ticketNo)) : passengerIds.map(ofPassenger)
  if (!selected.length || selected.some(one => !one))
    throw new Refusal('请选择乘客')
  const open = selected.filter(({ ticket }) => ticket.status !== TICKET.refunding && ticket.status !== TICKET.refunded)
  for (const { ticket, ride } of open) {
    if (!isTicketReturnable(ticket))
      throw new Refusal(`${ticket.name}的车票不能退票`)
    if (hasDeparted(ride))
      throw new Refusal('列车已发车，请到车站窗口办理退票')
  }
  if (!open.length)
    return
  // The fee depends on the time of the request, not of the refund.
  const back = sumAmounts(open.map(({ ticket, ride }) => calculateRefund(ticket, ride))).toString()
  const numbers = open.map(({ ticket }) => ticket.ticketNo)
  updateOrder(order, withStatus(order, numbers, TICKET.refunding))
  refundCompletion.scheduleAt(nextStepTime(), { order: order.id, numbers, back })
}
