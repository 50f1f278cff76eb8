import type { HeldTicket, Ride, TrainOrderRecord } from '../world/trains'
import type { Place } from './seating'
import type { SeatRequest, TrainListing } from '@/wire/trains'
import Big from 'big.js'
import { chinaDay } from '@/common/time/china'
import { addDays, isDay } from '@/common/time/days'
import { readMoment } from '@/common/time/time'
import { LEAST_FEE, REFUND_FEES, SALE_DAYS, SPRING, takenOff } from '@/wire/trainRules'
import { ADULT, isReturnable } from '@/wire/trains'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { passengersOf } from './passengers'
import { othersOn, placesFor } from './seating'
import { TICKET } from './states'
import { trainsBetween } from './timetable'

/** Tickets on their own: what they are for, what they cost, what comes back for them. */

export const add = (sums: Big.BigSource[]): Big => sums.reduce<Big>((sum, one) => sum.plus(one), new Big(0))

/** Nobody else has the seat of a ticket in any other state. */
const GONE: readonly number[] = [TICKET.failed, TICKET.cancelled, TICKET.unissued, TICKET.refunded, TICKET.changed]
export const isHeld = ({ status }: HeldTicket): boolean => !GONE.includes(status)
export const isUsable = ({ status }: HeldTicket): boolean => isReturnable(status)

export const ticketsOf = ({ rides, changes }: Readonly<TrainOrderRecord>): HeldTicket[] => [...rides, ...changes].flatMap(({ tickets }) => tickets)

export const HAS_LEFT = '列车已发车，请选择其他车次'
export const hasLeft = ({ train }: Ride): boolean => readMoment(train.fromDateTime) <= now()

export interface Wanted {
  ride: Ride
  places: Place[]
}

function trainFor({ trainCode, fromStation, toStation, fromDateTime }: SeatRequest): TrainListing {
  const day = fromDateTime.slice(0, 10)
  const today = chinaDay(now())
  const isOnSale = isDay(day) && day >= today && day < addDays(today, SALE_DAYS)
  const train = isOnSale && trainsBetween(fromStation, toStation, day).find(one => one.trainCode === trainCode && one.fromDateTime === fromDateTime)
  if (!train)
    throw new Refusal('该车次暂不可预订，请重新选择')
  if (readMoment(train.fromDateTime) <= now())
    throw new Refusal(HAS_LEFT)
  return train
}

type Traveller = Pick<HeldTicket, 'passengerId' | 'name' | 'ticketTypeName'>

/** Those whom the linked railway account knows by these numbers. Others than adults buy their tickets elsewhere. */
function travellersFor(uid: number, ids: number[]): Traveller[] {
  if (!ids.length || new Set(ids).size !== ids.length)
    throw new Refusal('请选择乘客')
  const known = passengersOf(uid)
  return ids.map((id) => {
    const one = known.find(one => one.id === id)
    if (one?.passengerTypeName !== ADULT)
      throw new Refusal('乘客信息已变更，请重新选择乘客')
    return { passengerId: id, name: one.name, ticketTypeName: one.passengerTypeName }
  })
}

/**
 * Reads what somebody wants of a train. Its price is the railway's, whatever the app has shown. Who has a ticket already
 * keeps his name on the next one: `travellers`.
 */
export function rideFor(uid: number, request: SeatRequest, byType: boolean, travellers = travellersFor(uid, request.passengerIds)): Wanted {
  const { Seats, ...train } = trainFor(request)
  const seats = Seats.find(({ seatType }) => seatType === request.seatType)
  if (!seats)
    throw new Refusal('请选择席别')
  const places = placesFor(seats, request, byType)
  const tickets = travellers.map(({ passengerId, name, ticketTypeName }, at): HeldTicket => ({
    ticketNo: '',
    passengerId,
    name,
    ticketTypeName,
    seatTypeName: seats.seatTypeName,
    seatNo: '',
    price: places[at].price,
    paid: places[at].price,
    status: TICKET.holding,
  }))
  return { ride: { train, seatType: request.seatType, tickets }, places }
}

/** Whether the class has seats for all of them, beside those that others hold */
export function hasRoom(ride: Ride): boolean {
  const { fromStation, toStation, fromDateTime, trainNo } = ride.train
  const train = trainsBetween(fromStation, toStation, fromDateTime.slice(0, 10)).find(one => one.trainNo === trainNo)
  const left = train?.Seats.find(({ seatType }) => seatType === ride.seatType)?.leftTicketNum ?? 0
  return left - othersOn(ride).flatMap(({ tickets }) => tickets).filter(isHeld).length >= ride.tickets.length
}

/** Takes off each fare its part of a coupon; the last one bears what rounding leaves. */
export function shareCoupon(tickets: HeldTicket[], coupon: Big): void {
  const fares = add(tickets.map(({ price }) => price))
  const taken = takenOff(fares, coupon)
  let left = taken
  tickets.forEach((ticket, at) => {
    const part = at === tickets.length - 1 ? left : taken.times(ticket.price).div(fares).round(2)
    left = left.minus(part)
    ticket.paid = new Big(ticket.price).minus(part).toString()
  })
}

/** What comes back for a ticket that is given back now */
export function refundOf(ticket: HeldTicket, { train }: Ride): Big {
  const day = train.fromDateTime.slice(0, 10)
  const hours = (readMoment(train.fromDateTime) - now()) / 3600_000
  const inSpring = ticket.status === TICKET.fromChange && day >= SPRING.from && day <= SPRING.to
  const share = inSpring ? SPRING.share : REFUND_FEES.find(fee => hours >= fee.hours)?.share ?? 1
  const fee = share ? Math.max(LEAST_FEE, Number(new Big(ticket.price).times(share).toFixed(2))) : 0
  const back = new Big(ticket.paid).minus(fee)
  return back.lt(0) ? new Big(0) : back
}
