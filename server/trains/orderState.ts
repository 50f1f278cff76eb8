import type { Ride, TicketChange, TicketRecord, TrainOrderRecord } from '../world/trains'
import type { SeatChoice } from './seating'
import Big from 'big.js'
import { parseTime } from '@/common/time/time'
import { ACTION } from '@/wire/packets'
import { CHANGE_ORDER_STATUS, SEAT_TYPE } from '@/wire/trains'
import { calculateOrderTotal, PAY_MINUTES } from '@/wire/trainTicketRules'
import { channel } from '../channel'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { railSettings, trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { assignSeatNumbers } from './seating'
import { isSeatHeld, sumAmounts } from './tickets'

export type Order = Readonly<TrainOrderRecord>

const STEP_MS = 3000
export const NO_SEATS_LEFT = '余票不足，请选择其他车次或席别'

/** Whether this step should fail, as set under `/dev`. Each setting applies once. */
export function consumeSimulatedFailure(step: 'hold' | 'issue' | 'refund'): boolean {
  const fails = railSettings.get(1)?.fails === step
  if (fails)
    railSettings.change(1, { fails: '' })
  return fails
}

/** When the railway will have finished the next step */
export const nextStepTime = (): number => now() + (railSettings.get(1)?.stepMs ?? STEP_MS)
/** When the time to pay ends, at the latest at departure */
export const paymentDeadlineOf = (rides: Ride[]): number => Math.min(now() + PAY_MINUTES * 60_000, ...rides.map(({ train }) => parseTime(train.fromDateTime)))

export function getOwnTrainOrder(uid: number, orderNo: string): Order {
  const [order] = trainOrderByNumber(orderNo)
  if (order?.uid !== uid)
    throw new Refusal('订单不存在')
  return order
}

/** Changes an order and notifies all devices of its user. */
export function updateOrder(order: Order, fields: Partial<Omit<TrainOrderRecord, 'id'>>): void {
  trainOrders.change(order.id, fields)
  const uid = String(order.uid)
  channel.deliver(order.uid, { action: ACTION.trainOrder, sender: uid, receiver: uid, content: order.orderNo, timestamp: now() })
}

export const setStatusOfAllTickets = <Of extends Ride>(ride: Of, status: number): Of => ({ ...ride, tickets: ride.tickets.map(ticket => ({ ...ticket, status })) })
/** Sets the status of the tickets with these numbers. */
export const setStatusOfTickets = (rides: Ride[], numbers: readonly string[], status: number): Ride[] => rides.map(ride => ({
  ...ride,
  tickets: ride.tickets.map(ticket => numbers.includes(ticket.ticketNo) ? { ...ticket, status } : ticket),
}))

export function assignSeats<Of extends Ride>(ride: Of, places: SeatChoice[]): Of {
  const numbers = assignSeatNumbers(ride, places, ride.seatType === SEAT_TYPE.none)
  return { ...ride, tickets: ride.tickets.map((ticket, at) => ({ ...ticket, seatNo: numbers[at] })) }
}

export function assignTicketNumbers<Of extends Ride>(rides: Of[], prefix: string): Of[] {
  return rides.map((ride, way) => ({ ...ride, tickets: ride.tickets.map((ticket, at) => ({ ...ticket, ticketNo: `${prefix}${way + 1}${at + 1}` })) }))
}

export const isSameTrain = (one: Ride, other: Ride): boolean => one.train.trainNo === other.train.trainNo && one.train.fromDateTime === other.train.fromDateTime

/** Returns a ticket that one of these passengers already has for the same train, with its order. */
export function findExistingTicket(uid: number, ride: Ride): { order: Order, ticket: TicketRecord } | undefined {
  for (const order of trainOrdersOf(uid)) {
    const there = [...order.rides, ...order.changes].filter(one => isSameTrain(one, ride)).flatMap(({ tickets }) => tickets)
    const ticket = there.find(one => isSeatHeld(one) && ride.tickets.some(({ passengerId }) => passengerId === one.passengerId))
    if (ticket)
      return { order, ticket }
  }
}

/** The fares of an order, including the price differences of completed changes */
export const sumFares = ({ rides, changes }: Order): Big => sumAmounts([
  ...rides.flatMap(({ tickets }) => tickets).map(({ price }) => price),
  ...changes.filter(({ status }) => status === CHANGE_ORDER_STATUS.done).map(({ due }) => due),
])
export const totalPriceOf = (order: Order): Big =>
  calculateOrderTotal({ fares: sumFares(order), fees: order.fees, voucher: order.voucher?.price, service: order.service?.price })

export const pendingChangeOf = ({ changes }: Order): TicketChange | undefined =>
  changes.find(({ status }) => ([CHANGE_ORDER_STATUS.holding, CHANGE_ORDER_STATUS.unconfirmed, CHANGE_ORDER_STATUS.issuing] as number[]).includes(status))

/** What a change costs now. A cheaper train costs nothing; the difference is refunded once the tickets are issued. */
export const amountDueFor = ({ due }: TicketChange): Big => new Big(due).lt(0) ? new Big(0) : new Big(due)
