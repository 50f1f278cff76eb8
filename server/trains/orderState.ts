import type { Ride, TicketChange, TicketRecord, TrainOrderRecord } from '../world/trains'
import Big from 'big.js'
import { addAmounts } from '@/common/amounts'
import { parseTimeOrNow } from '@/common/time/time'
import { ACTION } from '@/wire/packets'
import { CHANGE_ORDER_STATUS } from '@/wire/trains'
import { PAY_MINUTES, sumTrainOrderCosts } from '@/wire/trainTicketRules'
import { channel } from '../channel'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { railSettings, trainOrderByNumber, trainOrders, trainOrdersOf } from '../world/trains'
import { holdsSeat } from './tickets'

export type StoredTrainOrder = Readonly<TrainOrderRecord>

const STEP_MS = 3000
export const NO_SEATS_MESSAGE = '余票不足，请选择其他车次或席别'

/**
 * Returns whether this step at the railway should fail, as set under `/dev`. Clears the setting, so only one step
 * fails.
 */
export function consumeSimulatedFailure(step: 'hold' | 'issue' | 'refund'): boolean {
  const fails = railSettings.get(1)?.fails === step
  if (fails)
    railSettings.change(1, { fails: '' })
  return fails
}

/** Schedules a job for when the simulated railway finishes a step that starts now. */
export function scheduleAfterRailwayStep<About>(job: { scheduleAt: (time: number, about: About) => void }, about: About): void {
  job.scheduleAt(now() + (railSettings.get(1)?.stepMs ?? STEP_MS), about)
}

/** Returns until when the user can pay for seats that are held from now on: ten minutes, at most until departure. */
export const calculateNewPaymentDeadline = (rides: Ride[]): number => Math.min(now() + PAY_MINUTES * 60_000, ...rides.map(({ train }) => parseTimeOrNow(train.fromDateTime)))

export function getOwnTrainOrder(uid: number, orderNo: string): StoredTrainOrder {
  const [order] = trainOrderByNumber(orderNo)
  if (order?.uid !== uid)
    throw new Refusal('订单不存在')
  return order
}

export function updateTrainOrderAndNotify(order: StoredTrainOrder, fields: Partial<Omit<TrainOrderRecord, 'id'>>): void {
  trainOrders.change(order.id, fields)
  const uid = String(order.uid)
  channel.deliver(order.uid, { action: ACTION.trainOrder, sender: uid, receiver: uid, content: order.orderNo, timestamp: now() })
}

export const copyRideWithTicketStatus = <Of extends Ride>(ride: Of, status: number): Of => ({ ...ride, tickets: ride.tickets.map(ticket => ({ ...ticket, status })) })
/** Returns copies of the rides in which the tickets with these numbers have the given status. */
export const copyRidesWithTicketStatuses = (rides: Ride[], numbers: readonly string[], status: number): Ride[] => rides.map(ride => ({
  ...ride,
  tickets: ride.tickets.map(ticket => numbers.includes(ticket.ticketNo) ? { ...ticket, status } : ticket),
}))

export function withTicketNumbers<Of extends Ride>(rides: Of[], prefix: string): Of[] {
  return rides.map((ride, way) => ({ ...ride, tickets: ride.tickets.map((ticket, at) => ({ ...ticket, ticketNo: `${prefix}${way + 1}${at + 1}` })) }))
}

export const isSameTrain = (one: Ride, other: Ride): boolean => one.train.trainNo === other.train.trainNo && one.train.fromDateTime === other.train.fromDateTime

/** Returns a ticket, paid or not, that one of the ride's passengers already has for the same train, with its order. */
export function findDuplicateTicket(uid: number, ride: Ride): { order: StoredTrainOrder, ticket: TicketRecord } | undefined {
  for (const order of trainOrdersOf(uid)) {
    const ticketsForTrain = [...order.rides, ...order.changes].filter(one => isSameTrain(one, ride)).flatMap(({ tickets }) => tickets)
    const ticket = ticketsForTrain.find(one => holdsSeat(one) && ride.tickets.some(({ passengerId }) => passengerId === one.passengerId))
    if (ticket)
      return { order, ticket }
  }
}

/** The fares of an order without fees and coupons, including the price differences of completed changes */
export const sumOrderFares = ({ rides, changes }: StoredTrainOrder): Big => new Big(addAmounts([
  ...rides.flatMap(({ tickets }) => tickets).map(({ price }) => price),
  ...changes.filter(({ status }) => status === CHANGE_ORDER_STATUS.done).map(({ due }) => due),
]))
export const calculateTrainOrderTotal = (order: StoredTrainOrder): Big =>
  sumTrainOrderCosts({ fares: sumOrderFares(order), fees: order.fees, voucher: order.voucher?.price, service: order.service?.price })

export const pendingChangeOf = ({ changes }: StoredTrainOrder): TicketChange | undefined =>
  changes.find(({ status }) => ([CHANGE_ORDER_STATUS.holding, CHANGE_ORDER_STATUS.unconfirmed, CHANGE_ORDER_STATUS.issuing] as number[]).includes(status))

/**
 * Returns what the user has to pay for a ticket change: nothing if the new train is cheaper. That difference is
 * refunded once the new tickets are issued.
 */
export const amountDueForChange = ({ due }: TicketChange): Big => new Big(due).lt(0) ? new Big(0) : new Big(due)
