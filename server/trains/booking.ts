/*
 * Moves a train order from request to issued tickets through delayed jobs. createTrainOrder stores
 * the order as holding and schedules the seat step, which sets it to unpaid and starts the payment
 * deadline; markOrderPaid sets it to issuing and schedules the step that ends in booked or
 * unissued. The jobs carry just the order id and read the order again when they run, so the stored
 * status decides whether a step still applies. Cancelled and failed orders end in endOrder, which
 * gives the coupons back.
 */
import type { Ride } from '../world/trains'
import type { StoredTrainOrder } from './orderState'
import type { TrainOrderRequest } from '@/wire/trains'
import Big from 'big.js'
import { addAmounts } from '@/common/amounts'
import { formatChinaDate } from '@/common/time/china'
import { TRAIN_ORDER_STATUS, UNPAID_ORDER_EXISTS } from '@/wire/trains'
import { MAX_PASSENGERS, SERVICE_FEE } from '@/wire/trainTicketRules'
import { closeUnpaidPayment } from '../bank/payments'
import { defineDelayedJob, now } from '../clock'
import { Refusal } from '../refusal'
import { trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { redeemCoupons, refundTrainOrderAmount, returnCoupons } from './couponsAndRefunds'
import { calculateNewPaymentDeadline, calculateTrainOrderTotal, consumeSimulatedFailure, copyRideWithTicketStatus, findDuplicateTicket, getOwnTrainOrder, NO_SEATS_MESSAGE, scheduleAfterRailwayStep, updateTrainOrderAndNotify, withTicketNumbers } from './orderState'
import { TICKET_STATUS } from './states'
import { applyDiscountToTickets, createRideWithTickets, DEPARTED_MESSAGE, hasDeparted, hasEnoughSeats } from './tickets'

/**
 * Books trains: holds the seats, waits for the payment, then issues the tickets. Each scheduled step is skipped if the
 * order was cancelled or changed in the meantime.
 */

/** Ends an order that was cancelled or has failed: closes its unpaid payment and returns its coupons. */
function endOrder(order: StoredTrainOrder, status: number, ticketStatus: number, reason = ''): void {
  // The payment is filed under customerOrderNo, not under the orderNo that the other functions
  // here take.
  closeUnpaidPayment(order.customerOrderNo)
  returnCoupons(order)
  updateTrainOrderAndNotify(order, { status, reason, rides: order.rides.map(ride => copyRideWithTicketStatus(ride, ticketStatus)) })
}

/**
 * Nothing unschedules this job when the user pays. Payment sets the status to issuing, so the
 * check below lets the job pass without effect.
 */
const paymentDeadline = defineDelayedJob('trainPayEnds', (id: number) => {
  const order = trainOrders.get(id)
  if (order?.status === TRAIN_ORDER_STATUS.unpaid)
    endOrder(order, TRAIN_ORDER_STATUS.cancelled, TICKET_STATUS.cancelled)
})

const seatsHeld = defineDelayedJob('trainHeld', (id: number) => {
  const order = trainOrders.get(id)
  if (order?.status !== TRAIN_ORDER_STATUS.holding)
    return
  // The simulated failure is tested first, so a failure set for this step is used up even if the
  // seats would have run out anyway.
  if (consumeSimulatedFailure('hold') || !order.rides.every(hasEnoughSeats))
    return endOrder(order, TRAIN_ORDER_STATUS.failed, TICKET_STATUS.failed, NO_SEATS_MESSAGE)
  // The train may have left while the seats were being held. The deadline is capped at departure,
  // so without this check it would already be over.
  if (order.rides.some(hasDeparted))
    return endOrder(order, TRAIN_ORDER_STATUS.failed, TICKET_STATUS.failed, DEPARTED_MESSAGE)
  // With two rides, the earlier departure counts. At 10:00, a train at 12:00 gives a deadline of
  // 10:10, and one at 10:06 gives 10:06.
  const limit = calculateNewPaymentDeadline(order.rides)
  updateTrainOrderAndNotify(order, { status: TRAIN_ORDER_STATUS.unpaid, payLimit: limit, rides: order.rides.map(ride => copyRideWithTicketStatus(ride, TICKET_STATUS.unpaid)) })
  paymentDeadline.scheduleAt(limit, id)
})

const ticketsIssued = defineDelayedJob('trainIssued', (id: number) => {
  const order = trainOrders.get(id)
  if (order?.status !== TRAIN_ORDER_STATUS.issuing)
    return
  if (!consumeSimulatedFailure('issue'))
    return updateTrainOrderAndNotify(order, { status: TRAIN_ORDER_STATUS.booked, rides: order.rides.map(ride => copyRideWithTicketStatus(ride, TICKET_STATUS.booked)) })
  // Returns the whole total, with the service fees, because no ticket was issued. endOrder then
  // gives back the coupons, which the total had already deducted.
  refundTrainOrderAmount(order, calculateTrainOrderTotal(order))
  endOrder(order, TRAIN_ORDER_STATUS.unissued, TICKET_STATUS.unissued, '铁路部门未能出票，票款将原路退回')
})

/**
 * States of orders that are in progress or have tickets. In any other state, a repeated request creates a new order.
 */
const ACTIVE_STATES: readonly number[] = [TRAIN_ORDER_STATUS.holding, TRAIN_ORDER_STATUS.unpaid, TRAIN_ORDER_STATUS.issuing, TRAIN_ORDER_STATUS.booked]

/**
 * Refuses a ride if one of its passengers already has a ticket for the same train. For an order
 * that is still holding or unpaid, the refusal also carries a code and the number of that order;
 * later states get just a message.
 */
function ensureNotBookedTwice(uid: number, ride: Ride): void {
  const existing = findDuplicateTicket(uid, ride)
  if (!existing)
    return
  const { order: { status, orderNo }, ticket: { name } } = existing
  if (status === TRAIN_ORDER_STATUS.holding || status === TRAIN_ORDER_STATUS.unpaid)
    throw new Refusal(`${name}已有该车次的订单，尚未支付`, UNPAID_ORDER_EXISTS, orderNo)
  throw new Refusal(`${name}已有该车次的订单，请勿重复购票`)
}

/**
 * Books tickets; returns the order number. A repeated request returns the first order's number, unless that order has
 * ended in the meantime.
 */
export function createTrainOrder(uid: number, request: TrainOrderRequest, requestId = ''): string {
  const { isReturnParam, returnOrderRequest, contactName, contactMobile } = request
  // An empty requestId skips the search, so requests without an id never count as repeated.
  const existing = requestId && trainOrdersOf(uid).find(one => one.requestId === requestId && ACTIVE_STATES.includes(one.status))
  if (existing)
    return existing.orderNo
  if (request.passengerIds.length > MAX_PASSENGERS)
    throw new Refusal(`最多可选${MAX_PASSENGERS}人`)
  if (!contactName.trim() || !contactMobile.trim())
    throw new Refusal('请填写联系人和联系电话')
  const isReturn = isReturnParam === 1
  if (isReturn && !returnOrderRequest)
    throw new Refusal('请选择返程车次')
  const rides = [request, ...isReturn ? [returnOrderRequest!] : []].map(one => createRideWithTickets(uid, one, !isReturn))
  // Must come before redeemCoupons: a refusal after that call would leave the coupons marked as
  // used without an order.
  rides.forEach(ride => ensureNotBookedTwice(uid, ride))

  // flatMap builds a new list of the same ticket objects, so what applyDiscountToTickets writes to
  // them is stored with the rides below.
  const tickets = rides.flatMap(ride => ride.tickets)
  const fares = addAmounts(tickets.map(({ price }) => price))
  // The fee is charged per ticket, not per person: two passengers going out and back have four
  // tickets and pay it four times.
  const fees = new Big(SERVICE_FEE).times(tickets.length).toString()
  const { voucher, service } = redeemCoupons(uid, request, fares)
  applyDiscountToTickets(tickets, new Big(voucher?.price ?? 0))
  const order = trainOrders.add({ uid, orderNo: '', customerOrderNo: '', requestId, status: TRAIN_ORDER_STATUS.holding, reason: '', contactName, contactMobile, made: now(), payLimit: 0, paidAt: 0, fees, voucher, service, rides, changes: [] })
  // The numbers contain the id that the store assigns, so the order is added with empty numbers
  // first and completed here. Id 42 gives the date's digits followed by 00000042.
  const number = `${formatChinaDate(now()).replaceAll('-', '')}${String(order.id).padStart(8, '0')}`
  // Ticket numbers end in the ride and the position within it, both from 1: the second passenger's
  // return ticket ends in 22.
  trainOrders.change(order.id, { orderNo: `T${number}`, customerOrderNo: `MV${number}`, rides: withTicketNumbers(rides, `E${number}`) })
  scheduleAfterRailwayStep(seatsHeld, order.id)
  return `T${number}`
}

export function cancelTrainOrder(uid: number, orderNo: string): void {
  const order = getOwnTrainOrder(uid, orderNo)
  // A repeated cancellation succeeds silently and doesn't return the coupons a second time.
  if (order.status === TRAIN_ORDER_STATUS.cancelled)
    return
  if (order.status !== TRAIN_ORDER_STATUS.unpaid && order.status !== TRAIN_ORDER_STATUS.holding)
    throw new Refusal('当前订单不能取消')
  endOrder(order, TRAIN_ORDER_STATUS.cancelled, TICKET_STATUS.cancelled)
}

/** Starts issuing the tickets after payment. Returns false if the order isn't waiting for a payment any more. */
export function markOrderPaid(orderNo: string): boolean {
  const [order] = trainOrderByNumber(orderNo)
  if (order?.status !== TRAIN_ORDER_STATUS.unpaid)
    return false
  // Leaving the unpaid status also makes a second call for the same order return false, so the
  // tickets are issued once.
  updateTrainOrderAndNotify(order, { status: TRAIN_ORDER_STATUS.issuing, paidAt: now(), rides: order.rides.map(ride => copyRideWithTicketStatus(ride, TICKET_STATUS.issuing)) })
  scheduleAfterRailwayStep(ticketsIssued, order.id)
  return true
}
