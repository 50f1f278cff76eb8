/*
 * Runs a ticket change as a chain of delayed jobs beside the order it belongs to.
 * startTicketChange checks the request and adds a change in holding; seatsHeld makes it
 * unconfirmed with a deadline, markChangePaid sets it to issuing, and ticketsIssued completes it.
 * The old tickets stay in the order's rides and the new ones live in the change, so each step has
 * to keep both sides in line. A failed change stays in the list, while a cancelled or expired one
 * is deleted.
 */
import type { TicketChange } from '../world/trains'
import type { StoredTrainOrder } from './orderState'
import type { ChangeRequest } from '@/wire/trains'
import Big from 'big.js'
import { addAmounts } from '@/common/amounts'
import { CHANGE_ORDER_STATUS } from '@/wire/trains'
import { closeUnpaidPayment } from '../bank/payments'
import { defineDelayedJob, now } from '../clock'
import { Refusal } from '../refusal'
import { trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { refundTrainOrderAmount } from './couponsAndRefunds'
import { amountDueForChange, calculateNewPaymentDeadline, consumeSimulatedFailure, copyRidesWithTicketStatuses, copyRideWithTicketStatus, findDuplicateTicket, isSameTrain, NO_SEATS_MESSAGE, pendingChangeOf, scheduleAfterRailwayStep, updateTrainOrderAndNotify, withTicketNumbers } from './orderState'
import { TICKET_STATUS } from './states'
import { findCityByStationOrName } from './stations'
import { createRideWithTickets, DEPARTED_MESSAGE, hasDeparted, hasEnoughSeats, hasRefundableStatus } from './tickets'

/**
 * Changes tickets to another train: holds new seats, waits until the user confirms and pays, then issues new tickets.
 */

interface ChangeRef {
  /**
   * The id in the store, not the order number.
   */
  order: number
  /**
   * Also the number under which the payment for this change is filed.
   */
  chaNo: string
}

/** Returns a ticket change with its order; undefined if the change was cancelled or has another status by now. */
function findChange({ order: id, chaNo }: ChangeRef, status: number): [StoredTrainOrder, TicketChange] | undefined {
  // Reads the order afresh, because the steps are scheduled with a reference and the record may
  // have been replaced since.
  const order = trainOrders.get(id)
  const change = order?.changes.find(entry => entry.chaNo === chaNo)
  return order && change?.status === status ? [order, change] : undefined
}

/**
 * Compares numbers rather than objects, because callers pass a modified copy of the change.
 */
const withChange = (order: StoredTrainOrder, change: TicketChange) => order.changes.map(other => other.chaNo === change.chaNo ? change : other)

/**
 * Keeps the change as failed, with its reason, and marks the old tickets as not changed. A failed
 * change isn't pending, so the user can start another.
 */
function failChange(order: StoredTrainOrder, change: TicketChange, reason: string): void {
  updateTrainOrderAndNotify(order, {
    rides: copyRidesWithTicketStatuses(order.rides, change.ticketNos, TICKET_STATUS.notChanged),
    changes: withChange(order, { ...copyRideWithTicketStatus(change, TICKET_STATUS.failed), status: CHANGE_ORDER_STATUS.failed, reason }),
  })
}

function removeChange(order: StoredTrainOrder, change: TicketChange): void {
  closeUnpaidPayment(change.chaNo)
  // Comparing objects works here because the change was taken from this same order's list; a copy
  // would not be removed.
  updateTrainOrderAndNotify(order, { rides: copyRidesWithTicketStatuses(order.rides, change.ticketNos, TICKET_STATUS.booked), changes: order.changes.filter(other => other !== change) })
}

const paymentDeadline = defineDelayedJob('changePayEnds', (step: ChangeRef) => {
  const open = findChange(step, CHANGE_ORDER_STATUS.unconfirmed)
  if (open)
    removeChange(...open)
})

const seatsHeld = defineDelayedJob('changeHeld', (step: ChangeRef) => {
  const [order, change] = findChange(step, CHANGE_ORDER_STATUS.holding) ?? []
  if (!order || !change)
    return
  if (consumeSimulatedFailure('hold') || !hasEnoughSeats(change))
    return failChange(order, change, NO_SEATS_MESSAGE)
  // Covers the new train and the trains of the tickets being replaced. If either has left, the
  // change fails, and the earliest departure caps the deadline: at 9:00, with the old train at
  // 9:05 and the new one at 14:00, the user has until 9:05.
  const trains = [change, ...order.rides.filter(({ tickets }) => tickets.some(({ ticketNo }) => change.ticketNos.includes(ticketNo)))]
  if (trains.some(hasDeparted))
    return failChange(order, change, DEPARTED_MESSAGE)
  const limit = calculateNewPaymentDeadline(trains)
  updateTrainOrderAndNotify(order, { changes: withChange(order, { ...copyRideWithTicketStatus(change, TICKET_STATUS.unpaid), status: CHANGE_ORDER_STATUS.unconfirmed, payLimit: limit }) })
  paymentDeadline.scheduleAt(limit, step)
})

const ticketsIssued = defineDelayedJob('changeIssued', (step: ChangeRef) => {
  const [order, change] = findChange(step, CHANGE_ORDER_STATUS.issuing) ?? []
  if (!order || !change)
    return
  if (consumeSimulatedFailure('issue')) {
    // Gives back what the change itself cost. For a cheaper train this is zero, because nothing
    // was paid.
    refundTrainOrderAmount(order, amountDueForChange(change))
    return failChange(order, change, '铁路部门未能改签，原车票仍然有效')
  }
  // A negative due is money owed to the user. It is returned only now, because until the new
  // tickets are issued the change can still fail and leave the old ones in force.
  if (new Big(change.due).lt(0))
    refundTrainOrderAmount(order, new Big(change.due).abs())
  // Both sides change in one update. The done status also makes the order's fares include this
  // change's due from now on.
  updateTrainOrderAndNotify(order, {
    rides: copyRidesWithTicketStatuses(order.rides, change.ticketNos, TICKET_STATUS.changed),
    changes: withChange(order, { ...copyRideWithTicketStatus(change, TICKET_STATUS.fromChange), status: CHANGE_ORDER_STATUS.done }),
  })
})

export function startTicketChange(uid: number, request: ChangeRequest): void {
  const order = trainOrdersOf(uid).find(({ customerOrderNo }) => customerOrderNo === request.mvrxOrderNo)
  if (!order)
    throw new Refusal('订单不存在')
  // Ticket numbers and passenger ids are paired by position, and each ticket must belong to the
  // passenger at the same place. Only tickets in the order's rides are found, not those from an
  // earlier change.
  const replacedTickets = request.ticketNos.map((number, at) => {
    const from = order.rides.find(({ tickets }) => tickets.some(({ ticketNo }) => ticketNo === number))
    const ticket = from?.tickets.find(({ ticketNo }) => ticketNo === number)
    if (!from || ticket?.passengerId !== request.passengerIds[at])
      throw new Refusal('请选择乘客')
    return { from, ticket }
  })
  // Refuses an empty selection, a passenger named twice and surplus passenger ids. Choosing one
  // ticket twice gives ids such as 7 and 7: two tickets but one distinct passenger.
  if (!replacedTickets.length || replacedTickets.length !== new Set(request.passengerIds).size || replacedTickets.length !== request.passengerIds.length)
    throw new Refusal('请选择乘客')
  const ride = createRideWithTickets(uid, request, false, replacedTickets.map(({ ticket }) => ticket))
  // Must precede the check for a pending change, which would otherwise refuse a repetition of the
  // very request that started it. Failed changes don't count, so the same change can be tried
  // again.
  const isRepeatedRequest = order.changes.some(change => isSameTrain(change, ride) && change.status !== CHANGE_ORDER_STATUS.failed
    && change.ticketNos.join() === request.ticketNos.join() && change.seatType === ride.seatType)
  if (isRepeatedRequest)
    return
  if (pendingChangeOf(order))
    throw new Refusal('还有未完成的改签，请先完成或取消')
  // Looks through all of the user's orders, including this one, while the old tickets still have
  // their previous status.
  const existing = findDuplicateTicket(uid, ride)
  if (existing)
    throw new Refusal(`${existing.ticket.name}已有该车次的车票，请选择其他车次`)
  for (const { from, ticket } of replacedTickets) {
    if (!hasRefundableStatus(ticket) || hasDeparted(from))
      throw new Refusal(`${ticket.name}的车票不能改签`)
    // Compares cities, so another station in the same city is allowed.
    if (findCityByStationOrName(from.train.fromStation) !== findCityByStationOrName(ride.train.fromStation))
      throw new Refusal('改签不能更改出发地')
  }
  // The new ticket keeps the coupon discount of the old one.
  ride.tickets.forEach((ticket, at) => {
    // Adds the fare difference to what was paid for the old ticket. With a price of 100 and 90
    // paid, a new fare of 150 makes 140; a new fare of 5 would make -5 and becomes 0.
    const cost = new Big(replacedTickets[at].ticket.paid).plus(ticket.price).minus(replacedTickets[at].ticket.price)
    ticket.paid = (cost.lt(0) ? new Big(0) : cost).toString()
  })
  // Sums over all tickets, so a cheaper ticket offsets a dearer one. In the example above, 140
  // less 90 leaves 50 to pay.
  const extraPrice = new Big(addAmounts(ride.tickets.map(({ paid }) => paid))).minus(addAmounts(replacedTickets.map(({ ticket }) => ticket.paid)))
  // Cancelled changes leave the list, so the count can repeat; the digits from the clock help to
  // tell such numbers apart.
  const chaNo = `C${order.orderNo.slice(1)}${order.changes.length + 1}${String(now()).slice(-5)}`
  const [newRide] = withTicketNumbers([ride], `E${chaNo.slice(1)}`)
  updateTrainOrderAndNotify(order, {
    rides: copyRidesWithTicketStatuses(order.rides, request.ticketNos, TICKET_STATUS.changing),
    changes: [...order.changes, { ...newRide, chaNo, status: CHANGE_ORDER_STATUS.holding, reason: '', ticketNos: request.ticketNos, due: extraPrice.toString(), payLimit: 0 }],
  })
  scheduleAfterRailwayStep(seatsHeld, { order: order.id, chaNo })
}

export function cancelChange(uid: number, chaNo: string): void {
  // Searching just this user's orders also ensures that nobody can cancel another user's change.
  const order = trainOrdersOf(uid).find(({ changes }) => changes.some(change => change.chaNo === chaNo))
  const change = order?.changes.find(entry => entry.chaNo === chaNo)
  // Cancelling deletes a change. A repeated request finds none, and must succeed, too.
  if (!order || !change)
    return
  if (change.status !== CHANGE_ORDER_STATUS.holding && change.status !== CHANGE_ORDER_STATUS.unconfirmed)
    throw new Refusal('当前改签不能取消')
  removeChange(order, change)
}

/** Starts issuing the new tickets after payment. Returns false if the change isn't waiting for a payment any more. */
export function markChangePaid(orderNo: string, chaNo: string): boolean {
  const [order, change] = findChange({ order: trainOrderByNumber(orderNo)[0]?.id ?? 0, chaNo }, CHANGE_ORDER_STATUS.unconfirmed) ?? []
  if (!order || !change)
    return false
  // Once the status is issuing, the deadline job no longer finds the change, and it can't be
  // cancelled any more.
  updateTrainOrderAndNotify(order, { changes: withChange(order, { ...copyRideWithTicketStatus(change, TICKET_STATUS.issuing), status: CHANGE_ORDER_STATUS.issuing }) })
  scheduleAfterRailwayStep(ticketsIssued, { order: order.id, chaNo })
  return true
}
