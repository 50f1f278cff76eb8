/*
 * Turns a stored order into the two forms that the app receives, the full order and the shorter
 * entry of a list, and decides which tabs an order belongs to. Nothing here changes an order:
 * amounts, names and summaries are worked out anew on each call. showOrder adds the order's own
 * fields to those of its outbound ride and nests the changes and the way back, all built by
 * showRide. showEntry has room for a single train, which trainOf picks.
 */
import type { HeldTicket, Ride, TicketChange, TrainOrderRecord } from '../world/trains'
import type { ChangeOrder, OrderEntry, ReturnOrder, TrainOrder, TrainTicket } from '@/wire/trains'
import { chinaTime } from '@/common/time/china'
import { readMoment } from '@/common/time/time'
import { takenOff } from '@/wire/trainRules'
import { CHANGE, CHANGE_ORDER, ORDER } from '@/wire/trains'
import { now } from '../clock'
import { dueOfChange, faresOf, openChange, totalOfOrder } from './order'
import { ORDER_NAMES, TICKET, TICKET_NAMES } from './states'
import { isHeld, ticketsOf } from './tickets'
import { gateOf, stopsOfTrain } from './timetable'

/** Orders as the app gets to see them */
type Order = Readonly<TrainOrderRecord>

/**
 * The seat number stays empty while the seat is still being held and when that has failed. A
 * status without a name gives an empty name.
 */
const showTicket = ({ status, price, passengerId, name, ticketTypeName, seatNo, seatTypeName, ticketNo }: HeldTicket): TrainTicket => ({
  passengerId,
  name,
  ticketTypeName,
  seatNo: ([TICKET.holding, TICKET.failed] as number[]).includes(status) ? '' : seatNo,
  seatTypeName,
  ticketPrice: price,
  ticketStatus: status,
  ticketStatusName: TICKET_NAMES[status] ?? '',
  ticketNo,
})

/** The gate is known with the ticket. */
const hasTickets = ({ tickets }: Ride) => tickets.some(({ status }) => status >= TICKET.booked && status !== TICKET.unissued)

const showRide = (ride: Ride) => {
  const { trainNo, trainCode, fromStation, toStation, fromDateTime, toDateTime, arrive_days, isSupportChooseSleeper } = ride.train
  return {
    trainCode,
    fromStation,
    toStation,
    fromDateTime,
    toDateTime,
    arrive_days,
    isSupportChooseSleeper,
    ticketEntrance: hasTickets(ride) ? gateOf(trainNo) : '',
    trainTickets: ride.tickets.map(showTicket),
    stopover: stopsOfTrain(trainNo),
  }
}

const showChange = (one: TicketChange): ChangeOrder => ({ ...showRide(one), chaNo: one.chaNo, chaOrderStatus: one.status, unFinishedReason: one.reason })
const showReturn = (ride: Ride): ReturnOrder => ({ ...showRide(ride), runTime: ride.train.runTime })

/**
 * An open change takes precedence over finished ones: with one completed change and another
 * awaiting payment, the result is unconfirmed. Failed changes alone give none.
 */
function changePay(order: Order): TrainOrder['changePay'] {
  const open = openChange(order)?.status
  if (open === CHANGE_ORDER.holding)
    return CHANGE.holding
  if (open === CHANGE_ORDER.unconfirmed)
    return CHANGE.unconfirmed
  if (open === CHANGE_ORDER.issuing)
    return CHANGE.issuing
  return order.changes.some(({ status }) => status === CHANGE_ORDER.done) ? CHANGE.done : CHANGE.none
}

export function showOrder(order: Order): TrainOrder {
  const { rides: [out, back], changes, fees, voucher, service } = order
  const open = openChange(order)
  // The limit of an open change replaces the order's own. A missing or zero limit falls through,
  // and with neither the app gets an empty string.
  const limit = open?.payLimit || order.payLimit
  const fares = faresOf(order)
  // Without an open change or a way back, changePayAmount and returnOrder are absent from the
  // result, because spreading undefined adds no key.
  return {
    ...showRide(out),
    orderNo: order.orderNo,
    customerOrderNo: order.customerOrderNo,
    orderStatus: order.status,
    orderStatusName: ORDER_NAMES[order.status],
    payLimitTime: limit ? chinaTime(limit) : '',
    payTime: order.paidAt ? chinaTime(order.paidAt) : '',
    totalAmount: totalOfOrder(order).toString(),
    ticketAmount: fares.toString(),
    serviceFeeAmount: fees,
    voucherCouponAmount: takenOff(fares, voucher?.price).toString(),
    serviceCouponAmount: takenOff(fees, service?.price).toString(),
    insuranceAmount: '0',
    changePay: changePay(order),
    ...open && { changePayAmount: dueOfChange(open).toString() },
    runTime: out.train.runTime,
    unFinishedReason: order.reason,
    trainChaOrder: changes.map(showChange),
    ...back && { returnOrder: showReturn(back) },
  }
}

const isReturned = ({ status }: HeldTicket) => status === TICKET.refunding || status === TICKET.refunded

function refundStatus(order: Order): number {
  const tickets = ticketsOf(order)
  if (!tickets.some(isReturned))
    return 0
  // A ticket on its way back doesn't count as left, even if isHeld accepts it. One refunded and
  // one held ticket give 1; once both are refunded, the result is 2.
  return tickets.some(ticket => isHeld(ticket) && !isReturned(ticket)) ? 1 : 2
}

/** The next train that somebody has a ticket for. Where no ticket is left, it is the first of those that there were. */
function trainOf({ rides, changes }: Order): Ride['train'] {
  // A ride drops out when all its tickets were changed, since the completed change stands in for
  // it; if just one of two tickets was changed, both trains stay. Sorting works on a new array and
  // leaves the order's own rides alone.
  const taken = [...rides, ...changes.filter(({ status }) => status === CHANGE_ORDER.done)]
    .filter(({ tickets }) => tickets.some(({ status }) => status !== TICKET.changed))
    .sort((one, other) => one.train.fromDateTime < other.train.fromDateTime ? -1 : 1)
  // Finds the earliest train with a ticket that is held and not being returned. The clock plays no
  // part, so a departed outbound train can still come before the way back.
  const valid = taken.find(({ tickets }) => tickets.some(ticket => isHeld(ticket) && !isReturned(ticket)))
  return (valid ?? taken[0]).train
}

export const showEntry = (order: Order): OrderEntry => {
  const { trainCode, fromStation, toStation, fromDateTime, toDateTime } = trainOf(order)
  return {
    orderNo: order.orderNo,
    mvrxOrderNo: order.customerOrderNo,
    orderStatus: order.status,
    orderStatusName: ORDER_NAMES[order.status],
    trainCode,
    fromStation,
    toStation,
    fromDateTime,
    toDateTime,
    userRealPayAmount: totalOfOrder(order).toString(),
    refundStatus: refundStatus(order),
    changeTicket: order.changes.filter(({ status }) => status !== CHANGE_ORDER.failed).length,
    isReturn: order.rides.length > 1,
  }
}

/**
 * One train that is still to depart, with a held ticket, is enough. The third tab relies on this,
 * so a round trip can stay there after the outbound train has left.
 */
const travels = ({ rides, changes }: Order) => [...rides, ...changes]
  .some(({ train, tickets }) => readMoment(train.fromDateTime) > now() && tickets.some(isHeld))

/** The tabs of the list, by their number */
export const TABS: readonly ((order: Order) => boolean)[] = [
  () => true,
  ({ status }) => status === ORDER.unpaid,
  order => (order.status === ORDER.issuing || order.status === ORDER.booked) && travels(order),
  ({ status }) => status === ORDER.cancelled,
  order => order.status === ORDER.unissued || order.changes.length > 0 || refundStatus(order) > 0,
]
