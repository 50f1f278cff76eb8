import type { Ride, TicketChange, TicketRecord, TrainOrderRecord } from '../world/trains'
import type { ChangeOrder, OrderEntry, ReturnOrder, TrainOrder, TrainTicket } from '@/wire/trains'
import { formatChinaTime } from '@/common/time/china'
import { parseTime } from '@/common/time/time'
import { CHANGE_ORDER_STATUS, TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS } from '@/wire/trains'
import { calculateDiscount } from '@/wire/trainTicketRules'
import { now } from '../clock'
import { amountDueFor, pendingChangeOf, sumFares, totalPriceOf } from './orderState'
import { ORDER_NAMES, TICKET, TICKET_NAMES } from './states'
import { isSeatHeld, ticketsOf } from './tickets'
import { boardingGateOf, stopsOfTrain } from './timetable'

/** Formats train orders for the app. */
type Order = Readonly<TrainOrderRecord>

const toTrainTicket = ({ status, price, passengerId, name, ticketTypeName, seatNo, seatTypeName, ticketNo }: TicketRecord): TrainTicket => ({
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

/** The gate is announced once the tickets are issued. */
const hasTickets = ({ tickets }: Ride) => tickets.some(({ status }) => status >= TICKET.booked && status !== TICKET.unissued)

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
    ticketEntrance: hasTickets(ride) ? boardingGateOf(trainNo) : '',
    trainTickets: ride.tickets.map(toTrainTicket),
    stopover: stopsOfTrain(trainNo),
  }
}

const toChangeOrder = (one: TicketChange): ChangeOrder => ({ ...toRideFields(one), chaNo: one.chaNo, chaOrderStatus: one.status, unFinishedReason: one.reason })
const toReturnOrder = (ride: Ride): ReturnOrder => ({ ...toRideFields(ride), runTime: ride.train.runTime })

function changeStateOf(order: Order): TrainOrder['changePay'] {
  const open = pendingChangeOf(order)?.status
  if (open === CHANGE_ORDER_STATUS.holding)
    return TICKET_CHANGE_STATE.holding
  if (open === CHANGE_ORDER_STATUS.unconfirmed)
    return TICKET_CHANGE_STATE.unconfirmed
  if (open === CHANGE_ORDER_STATUS.issuing)
    return TICKET_CHANGE_STATE.issuing
  return order.changes.some(({ status }) => status === CHANGE_ORDER_STATUS.done) ? TICKET_CHANGE_STATE.done : TICKET_CHANGE_STATE.none
}

export function toTrainOrder(order: Order): TrainOrder {
  const { rides: [out, back], changes, fees, voucher, service } = order
  const open = pendingChangeOf(order)
  const limit = open?.payLimit || order.payLimit
  const fares = sumFares(order)
  return {
    ...toRideFields(out),
    orderNo: order.orderNo,
    customerOrderNo: order.customerOrderNo,
    orderStatus: order.status,
    orderStatusName: ORDER_NAMES[order.status],
    payLimitTime: limit ? formatChinaTime(limit) : '',
    payTime: order.paidAt ? formatChinaTime(order.paidAt) : '',
    totalAmount: totalPriceOf(order).toString(),
    ticketAmount: fares.toString(),
    serviceFeeAmount: fees,
    voucherCouponAmount: calculateDiscount(fares, voucher?.price).toString(),
    serviceCouponAmount: calculateDiscount(fees, service?.price).toString(),
    insuranceAmount: '0',
    changePay: changeStateOf(order),
    ...open && { changePayAmount: amountDueFor(open).toString() },
    runTime: out.train.runTime,
    unFinishedReason: order.reason,
    trainChaOrder: changes.map(toChangeOrder),
    ...back && { returnOrder: toReturnOrder(back) },
  }
}

const isReturned = ({ status }: TicketRecord) => status === TICKET.refunding || status === TICKET.refunded

function refundStatusOf(order: Order): number {
  const tickets = ticketsOf(order)
  if (!tickets.some(isReturned))
    return 0
  return tickets.some(ticket => isSeatHeld(ticket) && !isReturned(ticket)) ? 1 : 2
}

/** The train to display in the list: the next one with a valid ticket, or else the first of the order */
function displayedTrainOf({ rides, changes }: Order): Ride['train'] {
  const taken = [...rides, ...changes.filter(({ status }) => status === CHANGE_ORDER_STATUS.done)]
    .filter(({ tickets }) => tickets.some(({ status }) => status !== TICKET.changed))
    .sort((one, other) => one.train.fromDateTime < other.train.fromDateTime ? -1 : 1)
  const valid = taken.find(({ tickets }) => tickets.some(ticket => isSeatHeld(ticket) && !isReturned(ticket)))
  return (valid ?? taken[0]).train
}

export const toOrderEntry = (order: Order): OrderEntry => {
  const { trainCode, fromStation, toStation, fromDateTime, toDateTime } = displayedTrainOf(order)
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
    userRealPayAmount: totalPriceOf(order).toString(),
    refundStatus: refundStatusOf(order),
    changeTicket: order.changes.filter(({ status }) => status !== CHANGE_ORDER_STATUS.failed).length,
    isReturn: order.rides.length > 1,
  }
}

const hasUpcomingTrip = ({ rides, changes }: Order) => [...rides, ...changes]
  .some(({ train, tickets }) => parseTime(train.fromDateTime) > now() && tickets.some(isSeatHeld))

/** Filters for the tabs of the order list, by tab number */
export const TAB_FILTERS: readonly ((order: Order) => boolean)[] = [
  () => true,
  ({ status }) => status === TRAIN_ORDER_STATUS.unpaid,
  order => (order.status === TRAIN_ORDER_STATUS.issuing || order.status === TRAIN_ORDER_STATUS.booked) && hasUpcomingTrip(order),
  ({ status }) => status === TRAIN_ORDER_STATUS.cancelled,
  order => order.status === TRAIN_ORDER_STATUS.unissued || order.changes.length > 0 || refundStatusOf(order) > 0,
]
