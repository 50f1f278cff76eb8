/*
 * Turns stored train orders into the shapes that the app receives: toTrainOrder for the full order
 * and toOrderEntry for a row in the order list. Both derive their values at the time of the call,
 * from ticket statuses, changes and the order's total, and modify nothing in the record. Outward
 * rides, return rides and changes share toRideFields, so a field added there appears in all three.
 * TAB_FILTERS selects orders by the same statuses and refund state.
 */
import type { Ride, TicketChange, TicketRecord, TrainOrderRecord } from '../world/trains'
import type { ChangeOrder, OrderEntry, ReturnOrder, TrainOrder, TrainTicket } from '@/wire/trains'
import { formatChinaTime } from '@/common/time/china'
import { parseTimeOrNow } from '@/common/time/time'
import { CHANGE_ORDER_STATUS, TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS } from '@/wire/trains'
import { capCouponDiscount } from '@/wire/trainTicketRules'
import { now } from '../clock'
import { amountDueForChange, calculateTrainOrderTotal, pendingChangeOf, sumOrderFares } from './orderState'
import { ORDER_STATUS_NAMES, TICKET_STATUS, TICKET_STATUS_NAMES } from './states'
import { allTicketsOf, holdsSeat } from './tickets'
import { boardingGateOf, stopsOfTrain } from './timetable'

type StoredTrainOrder = Readonly<TrainOrderRecord>

/**
 * Leaves the seat number blank while seats are being held or after that has failed, even if the
 * record has one. The price is the ticket's fare, not the discounted amount paid. A status without
 * a name gives an empty name.
 */
const toTrainTicket = ({ status, price, passengerId, name, ticketTypeName, seatNo, seatTypeName, ticketNo }: TicketRecord): TrainTicket => ({
  passengerId,
  name,
  ticketTypeName,
  seatNo: ([TICKET_STATUS.holding, TICKET_STATUS.failed] as number[]).includes(status) ? '' : seatNo,
  seatTypeName,
  ticketPrice: price,
  ticketStatus: status,
  ticketStatusName: TICKET_STATUS_NAMES[status] ?? '',
  ticketNo,
})

/** Whether tickets were issued for this ride. Only then does the app get to know the boarding gate. */
const hasIssuedTickets = ({ tickets }: Ride) => tickets.some(({ status }) => status >= TICKET_STATUS.booked && status !== TICKET_STATUS.unissued)

/**
 * Builds what a ride and a ticket change have in common, which works because a change carries a
 * train and tickets of its own.
 */
const toRideFields = (ride: Ride) => {
  const { trainNo, trainCode, fromStation, toStation, fromDateTime, toDateTime, arrive_days, isSupportChooseSleeper } = ride.train
  return {
    trainCode,
    fromStation,
    toStation,
    fromDateTime,
    toDateTime,
    arrive_days,
    isSupportChooseSleeper,
    ticketEntrance: hasIssuedTickets(ride) ? boardingGateOf(trainNo) : '',
    trainTickets: ride.tickets.map(toTrainTicket),
    stopover: stopsOfTrain(trainNo),
  }
}

const toChangeOrder = (one: TicketChange): ChangeOrder => ({ ...toRideFields(one), chaNo: one.chaNo, chaOrderStatus: one.status, unFinishedReason: one.reason })
const toReturnOrder = (ride: Ride): ReturnOrder => ({ ...toRideFields(ride), runTime: ride.train.runTime })

/**
 * A change in progress takes precedence over completed ones: an order with one done change and
 * another in holding reports holding. If all its changes failed, it reports none.
 */
function changeStateOf(order: StoredTrainOrder): TrainOrder['changePay'] {
  const open = pendingChangeOf(order)?.status
  if (open === CHANGE_ORDER_STATUS.holding)
    return TICKET_CHANGE_STATE.holding
  if (open === CHANGE_ORDER_STATUS.unconfirmed)
    return TICKET_CHANGE_STATE.unconfirmed
  if (open === CHANGE_ORDER_STATUS.issuing)
    return TICKET_CHANGE_STATE.issuing
  return order.changes.some(({ status }) => status === CHANGE_ORDER_STATUS.done) ? TICKET_CHANGE_STATE.done : TICKET_CHANGE_STATE.none
}

export function toTrainOrder(order: StoredTrainOrder): TrainOrder {
  // Rides are stored with the outward one first; back is undefined for a one-way order, and
  // returnOrder is then left out.
  const { rides: [out, back], changes, fees, voucher, service } = order
  const open = pendingChangeOf(order)
  // A pending change has a limit of 0 until its seats are held, and the order's own limit is used
  // meanwhile. If that is 0 too, the app gets an empty time.
  const limit = open?.payLimit || order.payLimit
  // Includes the differences from completed changes: a fare of 100 and a done change with a due of
  // 50 give 150. The voucher is set against this sum, the service coupon against the fees.
  const fares = sumOrderFares(order)
  return {
    ...toRideFields(out),
    orderNo: order.orderNo,
    customerOrderNo: order.customerOrderNo,
    orderStatus: order.status,
    orderStatusName: ORDER_STATUS_NAMES[order.status],
    payLimitTime: limit ? formatChinaTime(limit) : '',
    payTime: order.paidAt ? formatChinaTime(order.paidAt) : '',
    totalAmount: calculateTrainOrderTotal(order).toString(),
    ticketAmount: fares.toString(),
    serviceFeeAmount: fees,
    voucherCouponAmount: capCouponDiscount(fares, voucher?.price).toString(),
    serviceCouponAmount: capCouponDiscount(fees, service?.price).toString(),
    insuranceAmount: '0',
    changePay: changeStateOf(order),
    ...open && { changePayAmount: amountDueForChange(open).toString() },
    runTime: out.train.runTime,
    unFinishedReason: order.reason,
    trainChaOrder: changes.map(toChangeOrder),
    ...back && { returnOrder: toReturnOrder(back) },
  }
}

/**
 * Counts a ticket as returned as soon as its refund has begun, not just when it is finished.
 */
const isReturned = ({ status }: TicketRecord) => status === TICKET_STATUS.refunding || status === TICKET_STATUS.refunded

/**
 * Gives 0 if no ticket was returned, 1 if some were and another still holds a seat, and 2 if none
 * is left. With two tickets, returning one gives 1 and returning both gives 2.
 */
function refundStatusOf(order: StoredTrainOrder): number {
  const tickets = allTicketsOf(order)
  if (!tickets.some(isReturned))
    return 0
  return tickets.some(ticket => holdsSeat(ticket) && !isReturned(ticket)) ? 1 : 2
}

/** Returns the train that the order list shows: the earliest with a valid ticket, or else the earliest of the order. */
function displayedTrainOf({ rides, changes }: StoredTrainOrder): Ride['train'] {
  // Leaves out changes that aren't done and rides whose tickets were all replaced. If one of two
  // passengers changed trains, the old ride stays, because the other ticket is still for it. The
  // times are compared as text, which relies on a format that sorts by time.
  const currentRides = [...rides, ...changes.filter(({ status }) => status === CHANGE_ORDER_STATUS.done)]
    .filter(({ tickets }) => tickets.some(({ status }) => status !== TICKET_STATUS.changed))
    .sort((one, other) => one.train.fromDateTime < other.train.fromDateTime ? -1 : 1)
  // The list is sorted, so the first match is the earliest train with a valid ticket.
  const valid = currentRides.find(({ tickets }) => tickets.some(ticket => holdsSeat(ticket) && !isReturned(ticket)))
  // The list has an entry even if every original ticket was changed, because tickets get that
  // status in the same update that marks their change as done.
  return (valid ?? currentRides[0]).train
}

export const toOrderEntry = (order: StoredTrainOrder): OrderEntry => {
  // After a change, these fields can describe the new train, whereas toTrainOrder keeps showing
  // the original ride at the top level.
  const { trainCode, fromStation, toStation, fromDateTime, toDateTime } = displayedTrainOf(order)
  return {
    orderNo: order.orderNo,
    mvrxOrderNo: order.customerOrderNo,
    orderStatus: order.status,
    orderStatusName: ORDER_STATUS_NAMES[order.status],
    trainCode,
    fromStation,
    toStation,
    fromDateTime,
    toDateTime,
    userRealPayAmount: calculateTrainOrderTotal(order).toString(),
    refundStatus: refundStatusOf(order),
    changeTicket: order.changes.filter(({ status }) => status !== CHANGE_ORDER_STATUS.failed).length,
    isReturn: order.rides.length > 1,
  }
}

/**
 * Looks at changes in any state and leaves it to holdsSeat to sort out tickets that no longer
 * count. A train leaving at this very moment is no longer upcoming.
 */
const hasUpcomingTrip = ({ rides, changes }: StoredTrainOrder) => [...rides, ...changes]
  .some(({ train, tickets }) => parseTimeOrNow(train.fromDateTime) > now() && tickets.some(holdsSeat))

/** Decides which orders a tab of the order list shows, by tab number. */
export const TAB_FILTERS: readonly ((order: StoredTrainOrder) => boolean)[] = [
  () => true,
  ({ status }) => status === TRAIN_ORDER_STATUS.unpaid,
  order => (order.status === TRAIN_ORDER_STATUS.issuing || order.status === TRAIN_ORDER_STATUS.booked) && hasUpcomingTrip(order),
  ({ status }) => status === TRAIN_ORDER_STATUS.cancelled,
  order => order.status === TRAIN_ORDER_STATUS.unissued || order.changes.length > 0 || refundStatusOf(order) > 0,
]
