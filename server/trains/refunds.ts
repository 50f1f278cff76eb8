import type { Ride, TicketChange } from '../world/trains'
import type { StoredTrainOrder } from './orderState'
import { addAmounts } from '@/common/amounts'
import { TRAIN_ORDER_STATUS } from '@/wire/trains'
import { defineDelayedJob } from '../clock'
import { Refusal } from '../refusal'
import { trainOrders, trainOrdersOf } from '../world/trains'
import { refundTrainOrderAmount } from './couponsAndRefunds'
import { consumeSimulatedFailure, copyRidesWithTicketStatuses, scheduleAfterRailwayStep, updateTrainOrderAndNotify } from './orderState'
import { TICKET_STATUS } from './states'
import { allTicketsOf, calculateRefund, hasDeparted, hasRefundableStatus, holdsSeat } from './tickets'

/** Returning tickets. The fees are defined in `@/wire/trainTicketRules`. */

const createStatusFields = (order: StoredTrainOrder, numbers: string[], status: number) =>
  ({ rides: copyRidesWithTicketStatuses(order.rides, numbers, status), changes: copyRidesWithTicketStatuses(order.changes, numbers, status) as TicketChange[] })

interface PendingRefund {
  order: number
  numbers: string[]
  back: string
}

const refundCompletion = defineDelayedJob('ticketsRefunded', ({ order: id, numbers, back }: PendingRefund) => {
  const order = trainOrders.get(id)
  if (!order)
    return
  if (consumeSimulatedFailure('refund')) {
    // After a failed refund, a ticket that replaced another is `fromChange` again: the app offers to return it only in
    // this state.
    const { changes } = createStatusFields(order, numbers, TICKET_STATUS.fromChange)
    return updateTrainOrderAndNotify(order, { ...createStatusFields(order, numbers, TICKET_STATUS.notRefunded), changes })
  }
  refundTrainOrderAmount(order, back)
  const fields = createStatusFields(order, numbers, TICKET_STATUS.refunded)
  const hasValidTicket = allTicketsOf({ ...order, ...fields }).some(holdsSeat)
  updateTrainOrderAndNotify(order, { ...fields, ...!hasValidTicket && { status: TRAIN_ORDER_STATUS.returned } })
})

interface TicketReturn {
  passengerIds: number[]
  /**
   * Numbers of the tickets to return. On a round trip each passenger has two tickets, so passenger ids are not enough.
   */
  ticketNos: string[]
  chaNo?: string
}

/** Starts the refund of tickets. The money is paid back when the simulated railway has finished its step. */
export function startTicketRefund(uid: number, customerOrderNo: string, { passengerIds, ticketNos, chaNo }: TicketReturn): void {
  const order = trainOrdersOf(uid).find(one => one.customerOrderNo === customerOrderNo)
  if (!order)
    throw new Refusal('订单不存在')
  const rides: Ride[] = chaNo ? order.changes.filter(one => one.chaNo === chaNo) : order.rides
  const all = rides.flatMap(ride => ride.tickets.map(ticket => ({ ride, ticket })))
  const ticketOfPassenger = (id: number) => {
    const own = all.filter(({ ticket }) => ticket.passengerId === id)
    return own.find(({ ticket }) => hasRefundableStatus(ticket)) ?? own[0]
  }
  const selected = ticketNos.length ? all.filter(({ ticket }) => ticketNos.includes(ticket.ticketNo)) : passengerIds.map(ticketOfPassenger)
  if (!selected.length || selected.some(one => !one))
    throw new Refusal('请选择乘客')
  const ticketsToReturn = selected.filter(({ ticket }) => ticket.status !== TICKET_STATUS.refunding && ticket.status !== TICKET_STATUS.refunded)
  for (const { ticket, ride } of ticketsToReturn) {
    if (!hasRefundableStatus(ticket))
      throw new Refusal(`${ticket.name}的车票不能退票`)
    if (hasDeparted(ride))
      throw new Refusal('列车已发车，请到车站窗口办理退票')
  }
  if (!ticketsToReturn.length)
    return
  // The fee depends on the time of this request, not on when the refund is completed.
  const back = addAmounts(ticketsToReturn.map(({ ticket, ride }) => calculateRefund(ticket, ride).toString()))
  const numbers = ticketsToReturn.map(({ ticket }) => ticket.ticketNo)
  updateTrainOrderAndNotify(order, createStatusFields(order, numbers, TICKET_STATUS.refunding))
  scheduleAfterRailwayStep(refundCompletion, { order: order.id, numbers, back })
}
