import type { Ride, TicketChange } from '../world/trains'
import type { Order } from './order'
import { ORDER } from '@/wire/trains'
import { due } from '../clock'
import { Refusal } from '../refusal'
import { trainOrders, trainOrdersOf } from '../world/trains'
import { failsNow, marked, soon, update } from './order'
import { giveBack } from './purse'
import { TICKET } from './states'
import { add, hasLeft, isHeld, isUsable, refundOf, ticketsOf } from './tickets'

/** Tickets that go back. What that costs stands in `@/wire/trainRules`. */

const markAll = (order: Order, numbers: string[], status: number) =>
  ({ rides: marked(order.rides, numbers, status), changes: marked(order.changes, numbers, status) as TicketChange[] })

interface Step {
  order: number
  numbers: string[]
  back: string
}

const refunded = due('ticketsRefunded', ({ order: id, numbers, back }: Step) => {
  const order = trainOrders.get(id)
  if (!order)
    return
  if (failsNow('refund'))
    return update(order, markAll(order, numbers, TICKET.notRefunded))
  giveBack(order, back)
  const fields = markAll(order, numbers, TICKET.refunded)
  const isLeft = ticketsOf({ ...order, ...fields }).some(isHeld)
  update(order, { ...fields, ...!isLeft && { status: ORDER.returned } })
})

interface Return {
  passengerIds: number[]
  /** Passengers of a round trip have two tickets. */
  ticketNos: string[]
  chaNo?: string
}

export function refund(uid: number, customerOrderNo: string, { passengerIds, ticketNos, chaNo }: Return): void {
  const order = trainOrdersOf(uid).find(one => one.customerOrderNo === customerOrderNo)
  if (!order)
    throw new Refusal('订单不存在')
  const rides: Ride[] = chaNo ? order.changes.filter(one => one.chaNo === chaNo) : order.rides
  const all = rides.flatMap(ride => ride.tickets.map(ticket => ({ ride, ticket })))
  const ofPassenger = (id: number) => {
    const own = all.filter(({ ticket }) => ticket.passengerId === id)
    return own.find(({ ticket }) => isUsable(ticket)) ?? own[0]
  }
  const wanted = ticketNos.length ? all.filter(({ ticket }) => ticketNos.includes(ticket.ticketNo)) : passengerIds.map(ofPassenger)
  if (!wanted.length || wanted.some(one => !one))
    throw new Refusal('请选择乘客')
  const open = wanted.filter(({ ticket }) => ticket.status !== TICKET.refunding && ticket.status !== TICKET.refunded)
  for (const { ticket, ride } of open) {
    if (!isUsable(ticket))
      throw new Refusal(`${ticket.name}的车票不能退票`)
    if (hasLeft(ride))
      throw new Refusal('列车已发车，请到车站窗口办理退票')
  }
  if (!open.length)
    return
  // The fee is that of the moment in which it is asked for.
  const back = add(open.map(({ ticket, ride }) => refundOf(ticket, ride))).toString()
  const numbers = open.map(({ ticket }) => ticket.ticketNo)
  update(order, markAll(order, numbers, TICKET.refunding))
  refunded.at(soon(), { order: order.id, numbers, back })
}
