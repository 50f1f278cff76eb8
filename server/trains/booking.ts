import type { Ride } from '../world/trains'
import type { Order } from './order'
import type { TrainOrderRequest } from '@/wire/trains'
import Big from 'big.js'
import { chinaDay } from '@/common/time/china'
import { MOST_PASSENGERS, SERVICE_FEE } from '@/wire/trainRules'
import { ORDER, UNPAID_ORDER } from '@/wire/trains'
import { closePayment } from '../bank/payments'
import { due, now } from '../clock'
import { Refusal } from '../refusal'
import { trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { failsNow, NO_ROOM, numbered, ownOrder, payLimit, placed, seatTaken, soon, totalOfOrder, update, withTickets } from './order'
import { giveBack, giveBackCoupons, useCoupons } from './purse'
import { TICKET } from './states'
import { add, HAS_LEFT, hasLeft, hasRoom, rideFor, shareCoupon } from './tickets'

/** From the booking to the tickets. What happens by itself finds out whether it is still wanted. */

/** Whatever ends an order without a journey */
function end(order: Order, status: number, ticketStatus: number, reason = ''): void {
  closePayment(order.customerOrderNo)
  giveBackCoupons(order)
  update(order, { status, reason, rides: order.rides.map(ride => withTickets(ride, ticketStatus)) })
}

const payEnds = due('trainPayEnds', (id: number) => {
  const order = trainOrders.get(id)
  if (order?.status === ORDER.unpaid)
    end(order, ORDER.cancelled, TICKET.cancelled)
})

const held = due('trainHeld', (id: number) => {
  const order = trainOrders.get(id)
  if (order?.status !== ORDER.holding)
    return
  if (failsNow('hold') || !order.rides.every(hasRoom))
    return end(order, ORDER.failed, TICKET.failed, NO_ROOM)
  if (order.rides.some(hasLeft))
    return end(order, ORDER.failed, TICKET.failed, HAS_LEFT)
  const limit = payLimit(order.rides)
  update(order, { status: ORDER.unpaid, payLimit: limit, rides: order.rides.map(ride => withTickets(ride, TICKET.unpaid)) })
  payEnds.at(limit, id)
})

const issued = due('trainIssued', (id: number) => {
  const order = trainOrders.get(id)
  if (order?.status !== ORDER.issuing)
    return
  if (!failsNow('issue'))
    return update(order, { status: ORDER.booked, rides: order.rides.map(ride => withTickets(ride, TICKET.booked)) })
  giveBack(order, totalOfOrder(order))
  end(order, ORDER.unissued, TICKET.unissued, '铁路部门未能出票，票款将原路退回')
})

/** An order in one of these states was neither cancelled nor refused. */
const ALIVE: readonly number[] = [ORDER.holding, ORDER.unpaid, ORDER.issuing, ORDER.booked]

function refuseTwice(uid: number, ride: Ride): void {
  const there = seatTaken(uid, ride)
  if (!there)
    return
  const { order: { status, orderNo }, ticket: { name } } = there
  if (status === ORDER.holding || status === ORDER.unpaid)
    throw new Refusal(`${name}已有该车次的订单，尚未支付`, UNPAID_ORDER, orderNo)
  throw new Refusal(`${name}已有该车次的订单，请勿重复购票`)
}

/** The same request once more has lost its answer, and means the same order, unless that has come to its end meanwhile. */
export function book(uid: number, request: TrainOrderRequest, requestId = ''): string {
  const { isReturnParam, returnOrderRequest, contactName, contactMobile } = request
  const asked = requestId && trainOrdersOf(uid).find(one => one.requestId === requestId && ALIVE.includes(one.status))
  if (asked)
    return asked.orderNo
  if (request.passengerIds.length > MOST_PASSENGERS)
    throw new Refusal(`最多可选${MOST_PASSENGERS}人`)
  if (!contactName.trim() || !contactMobile.trim())
    throw new Refusal('请填写联系人和联系电话')
  const isReturn = isReturnParam === 1
  if (isReturn && !returnOrderRequest)
    throw new Refusal('请选择返程车次')
  const wanted = [request, ...isReturn ? [returnOrderRequest!] : []].map(one => rideFor(uid, one, !isReturn))
  wanted.forEach(({ ride }) => refuseTwice(uid, ride))

  const tickets = wanted.flatMap(({ ride }) => ride.tickets)
  const fares = add(tickets.map(({ price }) => price)).toString()
  const fees = new Big(SERVICE_FEE).times(tickets.length).toString()
  const { voucher, service } = useCoupons(uid, request, fares)
  shareCoupon(tickets, new Big(voucher?.price ?? 0))
  const rides = wanted.map(({ ride, places }) => placed(ride, places))
  const order = trainOrders.add({ uid, orderNo: '', customerOrderNo: '', requestId, status: ORDER.holding, reason: '', contactName, contactMobile, made: now(), payLimit: 0, paidAt: 0, fees, voucher, service, rides, changes: [] })
  const number = `${chinaDay(now()).replaceAll('-', '')}${String(order.id).padStart(8, '0')}`
  trainOrders.change(order.id, { orderNo: `T${number}`, customerOrderNo: `MV${number}`, rides: numbered(rides, `E${number}`) })
  held.at(soon(), order.id)
  return `T${number}`
}

export function cancel(uid: number, orderNo: string): void {
  const order = ownOrder(uid, orderNo)
  if (order.status === ORDER.cancelled)
    return
  if (order.status !== ORDER.unpaid && order.status !== ORDER.holding)
    throw new Refusal('当前订单不能取消')
  end(order, ORDER.cancelled, TICKET.cancelled)
}

/** Answers whether the money is still wanted. */
export function paid(orderNo: string): boolean {
  const [order] = trainOrderByNumber(orderNo)
  if (order?.status !== ORDER.unpaid)
    return false
  update(order, { status: ORDER.issuing, paidAt: now(), rides: order.rides.map(ride => withTickets(ride, TICKET.issuing)) })
  issued.at(soon(), order.id)
  return true
}
