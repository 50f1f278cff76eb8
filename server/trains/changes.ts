import type { TicketChange } from '../world/trains'
import type { Order } from './order'
import type { ChangeRequest } from '@/wire/trains'
import Big from 'big.js'
import { CHANGE_ORDER } from '@/wire/trains'
import { closePayment } from '../bank/payments'
import { due, now } from '../clock'
import { Refusal } from '../refusal'
import { trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { dueOfChange, failsNow, isSameTrain, marked, NO_ROOM, numbered, openChange, payLimit, placed, seatTaken, soon, update, withTickets } from './order'
import { giveBack } from './purse'
import { TICKET } from './states'
import { cityOf } from './stations'
import { add, HAS_LEFT, hasLeft, hasRoom, isUsable, rideFor } from './tickets'

/** Other trains for tickets that are there already */

interface Step {
  order: number
  chaNo: string
}

/** The change that a step was meant for, if it still is in that state */
function found({ order: id, chaNo }: Step, status: number): [Order, TicketChange] | undefined {
  const order = trainOrders.get(id)
  const one = order?.changes.find(one => one.chaNo === chaNo)
  return order && one?.status === status ? [order, one] : undefined
}

const withChange = (order: Order, one: TicketChange) => order.changes.map(other => other.chaNo === one.chaNo ? one : other)

function failChange(order: Order, one: TicketChange, reason: string): void {
  update(order, {
    rides: marked(order.rides, one.ticketNos, TICKET.notChanged),
    changes: withChange(order, { ...withTickets(one, TICKET.failed), status: CHANGE_ORDER.failed, reason }),
  })
}

function drop(order: Order, one: TicketChange): void {
  closePayment(one.chaNo)
  update(order, { rides: marked(order.rides, one.ticketNos, TICKET.booked), changes: order.changes.filter(other => other !== one) })
}

const payEnds = due('changePayEnds', (step: Step) => {
  const open = found(step, CHANGE_ORDER.unconfirmed)
  if (open)
    drop(...open)
})

const held = due('changeHeld', (step: Step) => {
  const [order, one] = found(step, CHANGE_ORDER.holding) ?? []
  if (!order || !one)
    return
  if (failsNow('hold') || !hasRoom(one))
    return failChange(order, one, NO_ROOM)
  const trains = [one, ...order.rides.filter(({ tickets }) => tickets.some(({ ticketNo }) => one.ticketNos.includes(ticketNo)))]
  if (trains.some(hasLeft))
    return failChange(order, one, HAS_LEFT)
  const limit = payLimit(trains)
  update(order, { changes: withChange(order, { ...withTickets(one, TICKET.unpaid), status: CHANGE_ORDER.unconfirmed, payLimit: limit }) })
  payEnds.at(limit, step)
})

const issued = due('changeIssued', (step: Step) => {
  const [order, one] = found(step, CHANGE_ORDER.issuing) ?? []
  if (!order || !one)
    return
  if (failsNow('issue')) {
    giveBack(order, dueOfChange(one))
    return failChange(order, one, '铁路部门未能改签，原车票仍然有效')
  }
  if (new Big(one.due).lt(0))
    giveBack(order, new Big(one.due).abs())
  update(order, {
    rides: marked(order.rides, one.ticketNos, TICKET.changed),
    changes: withChange(order, { ...withTickets(one, TICKET.fromChange), status: CHANGE_ORDER.done }),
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
  const { ride, places } = rideFor(uid, request, false, old.map(({ ticket }) => ticket))
  const wasAsked = order.changes.some(one => isSameTrain(one, ride) && one.status !== CHANGE_ORDER.failed
    && one.ticketNos.join() === request.ticketNos.join() && one.seatType === ride.seatType)
  if (wasAsked)
    return
  if (openChange(order))
    throw new Refusal('还有未完成的改签，请先完成或取消')
  const there = seatTaken(uid, ride)
  if (there)
    throw new Refusal(`${there.ticket.name}已有该车次的车票，请选择其他车次`)
  for (const { from, ticket } of old) {
    if (!isUsable(ticket) || hasLeft(from))
      throw new Refusal(`${ticket.name}的车票不能改签`)
    if (cityOf(from.train.fromStation) !== cityOf(ride.train.fromStation))
      throw new Refusal('改签不能更改出发地')
  }
  // What a coupon took off the old fare stays off.
  ride.tickets.forEach((ticket, at) => {
    const cost = new Big(old[at].ticket.paid).plus(ticket.price).minus(old[at].ticket.price)
    ticket.paid = (cost.lt(0) ? new Big(0) : cost).toString()
  })
  const more = add(ride.tickets.map(({ paid }) => paid)).minus(add(old.map(({ ticket }) => ticket.paid)))
  const chaNo = `C${order.orderNo.slice(1)}${order.changes.length + 1}${String(now()).slice(-5)}`
  const [next] = numbered([placed(ride, places)], `E${chaNo.slice(1)}`)
  update(order, {
    rides: marked(order.rides, request.ticketNos, TICKET.changing),
    changes: [...order.changes, { ...next, chaNo, status: CHANGE_ORDER.holding, reason: '', ticketNos: request.ticketNos, due: more.toString(), payLimit: 0 }],
  })
  held.at(soon(), { order: order.id, chaNo })
}

export function cancelChange(uid: number, chaNo: string): void {
  const order = trainOrdersOf(uid).find(({ changes }) => changes.some(one => one.chaNo === chaNo))
  const one = order?.changes.find(one => one.chaNo === chaNo)
  // It leaves no trace: asked for once more, it is done.
  if (!order || !one)
    return
  if (one.status !== CHANGE_ORDER.holding && one.status !== CHANGE_ORDER.unconfirmed)
    throw new Refusal('当前改签不能取消')
  drop(order, one)
}

/** Answers whether the money is still wanted. */
export function changePaid(orderNo: string, chaNo: string): boolean {
  const [order, one] = found({ order: trainOrderByNumber(orderNo)[0]?.id ?? 0, chaNo }, CHANGE_ORDER.unconfirmed) ?? []
  if (!order || !one)
    return false
  update(order, { changes: withChange(order, { ...withTickets(one, TICKET.issuing), status: CHANGE_ORDER.issuing }) })
  issued.at(soon(), { order: order.id, chaNo })
  return true
}
