import type { Ride, TicketRecord, TrainOrderRecord } from '../world/trains'
import type { TrainListing, TrainSeatRequest } from '@/wire/trains'
import Big from 'big.js'
import { addAmounts } from '@/common/amounts'
import { formatChinaDate } from '@/common/time/china'
import { addDays, isValidDay } from '@/common/time/days'
import { parseTimeOrNow } from '@/common/time/time'
import { ADULT, isRefundableTicketStatus, SEAT_TYPE } from '@/wire/trains'
import { capCouponDiscount, MIN_REFUND_FEE, REFUND_FEES, SALE_DAYS, SPRING_FESTIVAL } from '@/wire/trainTicketRules'
import { divideByPrices } from '../bank/amounts'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { passengersOf } from './passengers'
import { otherBookingsOnSameTrain, parseAndPriceSeatChoices, pickFreeSeatNumbers } from './seating'
import { TICKET_STATUS } from './states'
import { trainsBetween } from './timetable'

/** Creates tickets, and calculates their discounts and refunds. */

/** Ticket states in which the seat is free for other passengers */
const RELEASED_STATES: readonly number[] = [TICKET_STATUS.failed, TICKET_STATUS.cancelled, TICKET_STATUS.unissued, TICKET_STATUS.refunded, TICKET_STATUS.changed]
export const holdsSeat = ({ status }: TicketRecord): boolean => !RELEASED_STATES.includes(status)
export const hasRefundableStatus = ({ status }: TicketRecord): boolean => isRefundableTicketStatus(status)

export const allTicketsOf = ({ rides, changes }: Readonly<TrainOrderRecord>): TicketRecord[] => [...rides, ...changes].flatMap(({ tickets }) => tickets)

export const DEPARTED_MESSAGE = '列车已发车，请选择其他车次'
export const hasDeparted = ({ train }: Ride): boolean => parseTimeOrNow(train.fromDateTime) <= now()

function getTrain({ trainCode, fromStation, toStation, fromDateTime }: TrainSeatRequest): TrainListing {
  const day = fromDateTime.slice(0, 10)
  const today = formatChinaDate(now())
  const isOnSale = isValidDay(day) && day >= today && day < addDays(today, SALE_DAYS)
  const train = isOnSale && trainsBetween(fromStation, toStation, day).find(one => one.trainCode === trainCode && one.fromDateTime === fromDateTime)
  if (!train)
    throw new Refusal('该车次暂不可预订，请重新选择')
  if (parseTimeOrNow(train.fromDateTime) <= now())
    throw new Refusal(DEPARTED_MESSAGE)
  return train
}

type PassengerInfo = Pick<TicketRecord, 'passengerId' | 'name' | 'ticketTypeName'>

/**
 * Returns the passengers with these ids from the user's railway account. Throws unless all are adults: the app sells no
 * other tickets.
 */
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
 * Creates the ride with tickets that a request describes, at the timetable's prices, and assigns free seats. Throws if
 * the train isn't on sale. `travellers`: for a ticket change, the passengers of the old tickets.
 */
export function createRideWithTickets(uid: number, request: TrainSeatRequest, byType: boolean, travellers = getPassengers(uid, request.passengerIds)): Ride {
  const { Seats, ...train } = getTrain(request)
  const seats = Seats.find(({ seatType }) => seatType === request.seatType)
  if (!seats)
    throw new Refusal('请选择席别')
  const places = parseAndPriceSeatChoices(seats, request, byType)
  const ride: Ride = { train, seatType: request.seatType, tickets: [] }
  const seatNumbers = pickFreeSeatNumbers(ride, places, request.seatType === SEAT_TYPE.none)
  const tickets = travellers.map(({ passengerId, name, ticketTypeName }, at): TicketRecord => ({
    ticketNo: '',
    passengerId,
    name,
    ticketTypeName,
    seatTypeName: seats.seatTypeName,
    seatNo: seatNumbers[at],
    price: places[at].price,
    paid: places[at].price,
    status: TICKET_STATUS.holding,
  }))
  return { ...ride, tickets }
}

/**
 * Whether the train has enough seats left in the ride's seat class. Bookings that still wait for their seats don't
 * count, so that the earliest one gets the last seat.
 */
export function hasEnoughSeats(ride: Ride): boolean {
  const { fromStation, toStation, fromDateTime, trainNo } = ride.train
  const train = trainsBetween(fromStation, toStation, fromDateTime.slice(0, 10)).find(one => one.trainNo === trainNo)
  const left = train?.Seats.find(({ seatType }) => seatType === ride.seatType)?.leftTicketNum ?? 0
  return left - otherBookingsOnSameTrain(ride).flatMap(({ tickets }) => tickets).filter(ticket => holdsSeat(ticket) && ticket.status !== TICKET_STATUS.holding).length >= ride.tickets.length
}

/** Lowers what is paid for each ticket by its share of a coupon's discount. */
export function applyDiscountToTickets(tickets: TicketRecord[], coupon: Big): void {
  const fares = tickets.map(({ price }) => price)
  const discounts = divideByPrices(capCouponDiscount(addAmounts(fares), coupon), fares)
  tickets.forEach((ticket, at) => ticket.paid = new Big(ticket.price).minus(discounts[at]).toString())
}

/** Returns what the user gets back for returning a ticket now, after the fee. */
export function calculateRefund(ticket: TicketRecord, { train }: Ride): Big {
  const day = train.fromDateTime.slice(0, 10)
  const hours = (parseTimeOrNow(train.fromDateTime) - now()) / 3600_000
  const inSpring = ticket.status === TICKET_STATUS.fromChange && day >= SPRING_FESTIVAL.from && day <= SPRING_FESTIVAL.to
  const share = inSpring ? SPRING_FESTIVAL.share : REFUND_FEES.find(fee => hours >= fee.hours)?.share ?? 1
  const fee = share ? Math.max(MIN_REFUND_FEE, Number(new Big(ticket.price).times(share).toFixed(2))) : 0
  const back = new Big(ticket.paid).minus(fee)
  return back.lt(0) ? new Big(0) : back
}
