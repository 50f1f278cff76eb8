import type { TicketChange } from '../world/trains'
import type { Order } from './orderState'
import type { ChangeRequest } from '@/wire/trains'
import Big from 'big.js'
import { CHANGE_ORDER_STATUS } from '@/wire/trains'
import { expirePayment } from '../bank/payments'
import { defineScheduledJob, now } from '../clock'
import { Refusal } from '../refusal'
import { trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { amountDueFor, assignSeats, assignTicketNumbers, consumeSimulatedFailure, findExistingTicket, isSameTrain, nextStepTime, NO_SEATS_LEFT, paymentDeadlineOf, pendingChangeOf, setStatusOfAllTickets, setStatusOfTickets, updateOrder } from './orderState'
import { refundOrder } from './refundPayments'
import { TICKET } from './states'
import { findRailCity } from './stations'
import { createRide, HAS_LEFT, hasDeparted, hasEnoughSeats, isTicketReturnable, sumAmounts } from './tickets'

/** Changing tickets to another train */

interface ChangeRef {
  order: number
  chaNo: string
}

/** The change with this number, if it's still in the expected state */
function findChange({ order: id, chaNo }: ChangeRef, status: number): [Order, TicketChange] | undefined {
  const order = trainOrders.get(id)
  const change = order?.changes.find(entry => entry.chaNo === chaNo)
  return order && change?.status === status ? [order, change] : undefined
}

const withChange = (order: Order, change: TicketChange) => order.changes.map(other => other.chaNo === change.chaNo ? change : other)

function failChange(order: Order, change: TicketChange, reason: string): void {
  updateOrder(order, {
    rides: setStatusOfTickets(order.rides, change.ticketNos, TICKET.notChanged),
    changes: withChange(order, { ...setStatusOfAllTickets(change, TICKET.failed), status: CHANGE_ORDER_STATUS.failed, reason }),
  })
}

function removeChange(order: Order, change: TicketChange): void {
  expirePayment(change.chaNo)
  updateOrder(order, { rides: setStatusOfTickets(order.rides, change.ticketNos, TICKET.booked), changes: order.changes.filter(other => other !== change) })
}

const paymentDeadline = defineScheduledJob('changePayEnds', (step: ChangeRef) => {
  const open = findChange(step, CHANGE_ORDER_STATUS.unconfirmed)
  if (open)
    removeChange(...open)
})

const seatsHeld = defineScheduledJob('changeHeld', (step: ChangeRef) => {
  const [order, change] = findChange(step, CHANGE_ORDER_STATUS.holding) ?? []
  if (!order || !change)
    return
  if (consumeSimulatedFailure('hold') || !hasEnoughSeats(change))
    return failChange(order, change, NO_SEATS_LEFT)
  const trains = [change, ...order.rides.filter(({ tickets }) => tickets.some(({ ticketNo }) => change.ticketNos.includes(ticketNo)))]
  if (trains.some(hasDeparted))
    return failChange(order, change, HAS_LEFT)
  const limit = paymentDeadlineOf(trains)
  updateOrder(order, { changes: withChange(order, { ...setStatusOfAllTickets(change, TICKET.unpaid), status: CHANGE_ORDER_STATUS.unconfirmed, payLimit: limit }) })
  paymentDeadline.scheduleAt(limit, step)
})

const ticketsIssued = defineScheduledJob('changeIssued', (step: ChangeRef) => {
  const [order, change] = findChange(step, CHANGE_ORDER_STATUS.issuing) ?? []
  if (!order || !change)
    return
  if (consumeSimulatedFailure('issue')) {
    refundOrder(order, amountDueFor(change))
    return failChange(order, change, '铁路部门未能改签，原车票仍然有效')
  }
  if (new Big(change.due).lt(0))
    refundOrder(order, new Big(change.due).abs())
  updateOrder(order, {
    rides: setStatusOfTickets(order.rides, change.ticketNos, TICKET.changed),
    changes: withChange(order, { ...setStatusOfAllTickets(change, TICKET.fromChange), status: CHANGE_ORDER_STATUS.done }),
  })
})

export function changeTickets(uid: number, request: ChangeRequest): void {
  const order = trainOrdersOf(uid).find(({ customerOrderNo }) => customerOrderNo === request.mvrxOrderNo)
  if (!order)
    throw new Refusal('订单不存在')
  const old = request.ticketNos.map((number, at) => {
    const from = order.rides.find(({ tickets }) => tickets.some(({ ticketNo }) => ticketNo === number))
    const ticket = from?.tickets.find(({ ticketNo }) => ticketNo === number)
    if (!from || ticket?.passengerId !== request.passengerIds[at])
      throw new Refusal('请选择乘客')
    return { from, ticket }
  })
  if (!old.length || old.length !== new Set(request.passengerIds).size || old.length !== request.passengerIds.length)
    throw new Refusal('请选择乘客')
  const { ride, places } = createRide(uid, request, false, old.map(({ ticket }) => ticket))
  const wasAsked = order.changes.some(change => isSameTrain(change, ride) && change.status !== CHANGE_ORDER_STATUS.failed
    && change.ticketNos.join() === request.ticketNos.join() && change.seatType === ride.seatType)
  if (wasAsked)
    return
  if (pendingChangeOf(order))
    throw new Refusal('还有未完成的改签，请先完成或取消')
  const there = findExistingTicket(uid, ride)
  if (there)
    throw new Refusal(`${there.ticket.name}已有该车次的车票，请选择其他车次`)
  for (const { from, ticket } of old) {
    if (!isTicketReturnable(ticket) || hasDeparted(from))
      throw new Refusal(`${ticket.name}的车票不能改签`)
    if (findRailCity(from.train.fromStation) !== findRailCity(ride.train.fromStation))
      throw new Refusal('改签不能更改出发地')
  }
  // A coupon's discount on the old ticket also applies to the new one.
  ride.tickets.forEach((ticket, at) => {
    const cost = new Big(old[at].ticket.paid).plus(ticket.price).minus(old[at].ticket.price)
    ticket.paid = (cost.lt(0) ? new Big(0) : cost).toString()
  })
  const more = sumAmounts(ride.tickets.map(({ paid }) => paid)).minus(sumAmounts(old.map(({ ticket }) => ticket.paid)))
  const chaNo = `C${order.orderNo.slice(1)}${order.changes.length + 1}${String(now()).slice(-5)}`
  const [next] = assignTicketNumbers([assignSeats(ride, places)], `E${chaNo.slice(1)}`)
  updateOrder(order, {
    rides: setStatusOfTickets(order.rides, request.ticketNos, TICKET.changing),
    changes: [...order.changes, { ...next, chaNo, status: CHANGE_ORDER_STATUS.holding, reason: '', ticketNos: request.ticketNos, due: more.toString(), payLimit: 0 }],
  })
  seatsHeld.scheduleAt(nextStepTime(), { order: order.id, chaNo })
}

export function cancelChange(uid: number, chaNo: string): void {
  const order = trainOrdersOf(uid).find(({ changes }) => changes.some(change => change.chaNo === chaNo))
  const change = order?.changes.find(entry => entry.chaNo === chaNo)
  // A cancelled change is deleted, so a repeated request finds none and succeeds.
  if (!order || !change)
    return
  if (change.status !== CHANGE_ORDER_STATUS.holding && change.status !== CHANGE_ORDER_STATUS.unconfirmed)
    throw new Refusal('当前改签不能取消')
  removeChange(order, change)
}

/** Starts issuing the changed tickets after payment; returns false if the change isn't open any more. */
export function markChangePaid(orderNo: string, chaNo: string): boolean {
  const [order, change] = findChange({ order: trainOrderByNumber(orderNo)[0]?.id ?? 0, chaNo }, CHANGE_ORDER_STATUS.unconfirmed) ?? []
  if (!order || !change)
    return false
  updateOrder(order, { changes: withChange(order, { ...setStatusOfAllTickets(change, TICKET.issuing), status: CHANGE_ORDER_STATUS.issuing }) })
  ticketsIssued.scheduleAt(nextStepTime(), { order: order.id, chaNo })
  return true
}
