import type { Ride, TicketRecord, TrainOrderRecord } from '../world/trains'
import type { SeatChoice } from './seating'
import type { TrainListing, TrainSeatRequest } from '@/wire/trains'
import Big from 'big.js'
import { formatChinaDate } from '@/common/time/china'
import { addDays, isDay } from '@/common/time/days'
import { parseTime } from '@/common/time/time'
import { ADULT, isRefundable } from '@/wire/trains'
import { calculateDiscount, MIN_REFUND_FEE, REFUND_FEES, SALE_DAYS, SPRING_FESTIVAL } from '@/wire/trainTicketRules'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { passengersOf } from './passengers'
import { chooseSeatsFor, otherBookingsOn } from './seating'
import { TICKET } from './states'
import { trainsBetween } from './timetable'

/** Tickets: passengers, prices and refunds */

export const sumAmounts = (sums: Big.BigSource[]): Big => sums.reduce<Big>((sum, one) => sum.plus(one), new Big(0))

/** In these states, a ticket's seat is free for others. */
const RELEASED_STATES: readonly number[] = [TICKET.failed, TICKET.cancelled, TICKET.unissued, TICKET.refunded, TICKET.changed]
export const isSeatHeld = ({ status }: TicketRecord): boolean => !RELEASED_STATES.includes(status)
export const isTicketReturnable = ({ status }: TicketRecord): boolean => isRefundable(status)

export const ticketsOf = ({ rides, changes }: Readonly<TrainOrderRecord>): TicketRecord[] => [...rides, ...changes].flatMap(({ tickets }) => tickets)

export const HAS_LEFT = '列车已发车，请选择其他车次'
export const hasDeparted = ({ train }: Ride): boolean => parseTime(train.fromDateTime) <= now()

export interface RequestedRide {
  ride: Ride
  places: SeatChoice[]
}

function getTrain({ trainCode, fromStation, toStation, fromDateTime }: TrainSeatRequest): TrainListing {
  const day = fromDateTime.slice(0, 10)
  const today = formatChinaDate(now())
  const isOnSale = isDay(day) && day >= today && day < addDays(today, SALE_DAYS)
  const train = isOnSale && trainsBetween(fromStation, toStation, day).find(one => one.trainCode === trainCode && one.fromDateTime === fromDateTime)
  if (!train)
    throw new Refusal('该车次暂不可预订，请重新选择')
  if (parseTime(train.fromDateTime) <= now())
    throw new Refusal(HAS_LEFT)
  return train
}

type PassengerInfo = Pick<TicketRecord, 'passengerId' | 'name' | 'ticketTypeName'>

/** Returns the passengers with these ids from the user's railway account. Only adults can be booked here. */
function getPassengers(uid: number, ids: number[]): PassengerInfo[] {
  if (!ids.length || new Set(ids).size !== ids.length)
    throw new Refusal('请选择乘客')
  const savedPassengers = passengersOf(uid)
  return ids.map((id) => {
    const one = savedPassengers.find(one => one.id === id)
    if (one?.passengerTypeName !== ADULT)
      throw new Refusal('乘客信息已变更，请重新选择乘客')
    return { passengerId: id, name: one.name, ticketTypeName: one.passengerTypeName }
  })
}

/**
 * Creates the ride that a booking request describes. The price comes from the timetable, not from the app.
 * `travellers`: for a ticket change, the passengers of the old tickets.
 */
export function createRide(uid: number, request: TrainSeatRequest, byType: boolean, travellers = getPassengers(uid, request.passengerIds)): RequestedRide {
  const { Seats, ...train } = getTrain(request)
  const seats = Seats.find(({ seatType }) => seatType === request.seatType)
  if (!seats)
    throw new Refusal('请选择席别')
  const places = chooseSeatsFor(seats, request, byType)
  const tickets = travellers.map(({ passengerId, name, ticketTypeName }, at): TicketRecord => ({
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

/** Whether enough seats are left in this class after all other bookings */
export function hasEnoughSeats(ride: Ride): boolean {
  const { fromStation, toStation, fromDateTime, trainNo } = ride.train
  const train = trainsBetween(fromStation, toStation, fromDateTime.slice(0, 10)).find(one => one.trainNo === trainNo)
  const left = train?.Seats.find(({ seatType }) => seatType === ride.seatType)?.leftTicketNum ?? 0
  return left - otherBookingsOn(ride).flatMap(({ tickets }) => tickets).filter(isSeatHeld).length >= ride.tickets.length
}

/** Spreads a coupon's discount over the tickets, by price; the last ticket gets the rounding difference. */
export function spreadDiscount(tickets: TicketRecord[], coupon: Big): void {
  const fares = sumAmounts(tickets.map(({ price }) => price))
  const taken = calculateDiscount(fares, coupon)
  let left = taken
  tickets.forEach((ticket, at) => {
    const part = at === tickets.length - 1 ? left : taken.times(ticket.price).div(fares).round(2)
    left = left.minus(part)
    ticket.paid = new Big(ticket.price).minus(part).toString()
  })
}

/** The refund for returning a ticket now, after the fee */
export function calculateRefund(ticket: TicketRecord, { train }: Ride): Big {
  const day = train.fromDateTime.slice(0, 10)
  const hours = (parseTime(train.fromDateTime) - now()) / 3600_000
  const inSpring = ticket.status === TICKET.fromChange && day >= SPRING_FESTIVAL.from && day <= SPRING_FESTIVAL.to
  const share = inSpring ? SPRING_FESTIVAL.share : REFUND_FEES.find(fee => hours >= fee.hours)?.share ?? 1
  const fee = share ? Math.max(MIN_REFUND_FEE, Number(new Big(ticket.price).times(share).toFixed(2))) : 0
  const back = new Big(ticket.paid).minus(fee)
  return back.lt(0) ? new Big(0) : back
}
