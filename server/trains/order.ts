import type { HeldTicket, Ride, TicketChange, TrainOrderRecord } from '../world/trains'
import type { Place } from './seating'
import Big from 'big.js'
import { readMoment } from '@/common/time/time'
import { ACTION } from '@/wire/packets'
import { PAY_MINUTES, totalOf } from '@/wire/trainRules'
import { CHANGE_ORDER, SEAT } from '@/wire/trains'
import { channel } from '../channel'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { railSettings, trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { seatNumbers } from './seating'
import { add, isHeld } from './tickets'

export type Order = Readonly<TrainOrderRecord>

const STEP_MS = 3000
export const NO_ROOM = '余票不足，请选择其他车次或席别'

/** What stands in the settings of the railway happens once. */
export function failsNow(step: 'hold' | 'issue' | 'refund'): boolean {
  const fails = railSettings.get(1)?.fails === step
  if (fails)
    railSettings.change(1, { fails: '' })
  return fails
}

/** The railway takes its time for each step. */
export const soon = (): number => now() + (railSettings.get(1)?.stepMs ?? STEP_MS)
/** Nobody pays for a train that has left. */
export const payLimit = (rides: Ride[]): number => Math.min(now() + PAY_MINUTES * 60_000, ...rides.map(({ train }) => readMoment(train.fromDateTime)))

export function ownOrder(uid: number, orderNo: string): Order {
  const [order] = trainOrderByNumber(orderNo)
  if (order?.uid !== uid)
    throw new Refusal('订单不存在')
  return order
}

/** All devices of the one who ordered hear of it. */
export function update(order: Order, fields: Partial<Omit<TrainOrderRecord, 'id'>>): void {
  trainOrders.change(order.id, fields)
  const uid = String(order.uid)
  channel.deliver(order.uid, { action: ACTION.trainOrder, sender: uid, receiver: uid, content: order.orderNo, timestamp: now() })
}

export const withTickets = <Of extends Ride>(ride: Of, status: number): Of => ({ ...ride, tickets: ride.tickets.map(ticket => ({ ...ticket, status })) })
/** The tickets of these numbers in another state */
export const marked = (rides: Ride[], numbers: readonly string[], status: number): Ride[] => rides.map(ride => ({
  ...ride,
  tickets: ride.tickets.map(ticket => numbers.includes(ticket.ticketNo) ? { ...ticket, status } : ticket),
}))

export function placed<Of extends Ride>(ride: Of, places: Place[]): Of {
  const numbers = seatNumbers(ride, places, ride.seatType === SEAT.none)
  return { ...ride, tickets: ride.tickets.map((ticket, at) => ({ ...ticket, seatNo: numbers[at] })) }
}

export function numbered<Of extends Ride>(rides: Of[], prefix: string): Of[] {
  return rides.map((ride, way) => ({ ...ride, tickets: ride.tickets.map((ticket, at) => ({ ...ticket, ticketNo: `${prefix}${way + 1}${at + 1}` })) }))
}

export const isSameTrain = (one: Ride, other: Ride): boolean => one.train.trainNo === other.train.trainNo && one.train.fromDateTime === other.train.fromDateTime

/** Nobody sits on a train twice: the ticket that one of these people has for it already, and its order */
export function seatTaken(uid: number, ride: Ride): { order: Order, ticket: HeldTicket } | undefined {
  for (const order of trainOrdersOf(uid)) {
    const there = [...order.rides, ...order.changes].filter(one => isSameTrain(one, ride)).flatMap(({ tickets }) => tickets)
    const ticket = there.find(one => isHeld(one) && ride.tickets.some(({ passengerId }) => passengerId === one.passengerId))
    if (ticket)
      return { order, ticket }
  }
}

/** The fares of an order, with the difference that each change has made */
export const faresOf = ({ rides, changes }: Order): Big => add([
  ...rides.flatMap(({ tickets }) => tickets).map(({ price }) => price),
  ...changes.filter(({ status }) => status === CHANGE_ORDER.done).map(({ due }) => due),
])
export const totalOfOrder = (order: Order): Big =>
  totalOf({ fares: faresOf(order), fees: order.fees, voucher: order.voucher?.price, service: order.service?.price })

export const openChange = ({ changes }: Order): TicketChange | undefined =>
  changes.find(({ status }) => ([CHANGE_ORDER.holding, CHANGE_ORDER.unconfirmed, CHANGE_ORDER.issuing] as number[]).includes(status))

/** A cheaper train costs nothing more; the difference comes back when it is certain. */
export const dueOfChange = ({ due }: TicketChange): Big => new Big(due).lt(0) ? new Big(0) : new Big(due)
