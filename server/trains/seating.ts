import type { Ride } from '../world/trains'
import type { Berth, SeatClass, TrainSeatRequest } from '@/wire/trains'
import { twoDigits } from '@/common/time/time'
import { SEAT_LETTERS } from '@/wire/trains'
import { Refusal } from '../refusal'
import { trainOrders } from '../world/trains'

/** The seat or berth of one passenger, and its price */
export interface SeatChoice {
  price: string
  /** The kind of berth, for sleepers */
  berth?: string
  /** The chosen seat, such as "1A" */
  code?: string
}

/** Parses the number of berths of each kind; returns one berth for each passenger. */
function berthsOf(kinds: Berth[], counts: string, byType: boolean): Berth[] {
  const count = (kind: Berth, at: number) => Number(counts[byType ? kind.sleeperType - 1 : at]) || 0
  return kinds.flatMap((kind, at) => Array.from({ length: count(kind, at) }, () => kind))
}

/** Determines seat and price for each passenger. `byType`: the berths are counted by type, as in requests for a single train. */
export function chooseSeatsFor({ seatType, ticketPrice, otherSeats }: SeatClass, request: TrainSeatRequest, byType: boolean): SeatChoice[] {
  const { passengerIds, chooseSeats, chooseSleeper } = request
  if (otherSeats) {
    const berths = berthsOf(otherSeats, chooseSleeper, byType)
    if (berths.length !== passengerIds.length)
      throw new Refusal('请选择铺位')
    return berths.map(({ ticketPrice, sleeperTypeName }) => ({ price: ticketPrice, berth: sleeperTypeName }))
  }
  const letters = SEAT_LETTERS[seatType]?.join('') ?? ''
  const codes = [...new Set(chooseSeats.match(/[12][A-F]/g) ?? [])].filter(code => letters.includes(code[1]))
  return passengerIds.map((_, at) => ({ price: ticketPrice, code: codes[at] }))
}

/** A group of passengers gets four rows; seats can be chosen in the first two. */
const ROWS_PER_GROUP = 4
const SELECTABLE_ROWS = 2
const ROWS = 16
const FIRST_CARRIAGE = 2
/** Seat letters of classes without seat selection */
const DEFAULT_LETTERS = 'ABCDF'

const isSame = (one: Ride, other: Ride) =>
  one.train.trainNo === other.train.trainNo && one.train.fromDateTime === other.train.fromDateTime && one.seatType === other.seatType

/** Other bookings for the same train and class */
export const otherBookingsOn = (ride: Ride): Ride[] =>
  trainOrders.all().flatMap(({ rides, changes }) => [...rides, ...changes]).filter(one => one !== ride && isSame(one, ride))

function seatNumbersFromRow(row: number, { seatType }: Ride, places: SeatChoice[]): string[] {
  const carriage = `${twoDigits(FIRST_CARRIAGE + Math.floor(row / ROWS))}车`
  const firstRow = row % ROWS + 1
  const letters = SEAT_LETTERS[seatType]?.join('') ?? DEFAULT_LETTERS
  const isChosen = places.some(({ code }) => code)
  return places.map(({ berth, code }, at) => {
    // Each row has one berth of each kind.
    if (berth)
      return `${carriage}${twoDigits(firstRow + places.slice(0, at).filter(one => one.berth === berth).length)}号${berth}`
    if (code)
      return `${carriage}${twoDigits(firstRow + Number(code[0]) - 1)}${code[1]}号`
    return `${carriage}${twoDigits(firstRow + (isChosen ? SELECTABLE_ROWS : 0) + Math.floor(at / letters.length))}${letters[at % letters.length]}号`
  })
}

/** Assigns free seats close together. */
export function assignSeatNumbers(ride: Ride, places: SeatChoice[], standing: boolean): string[] {
  if (standing)
    return places.map(() => `${twoDigits(FIRST_CARRIAGE)}车无座`)
  const taken = new Set(otherBookingsOn(ride).flatMap(({ tickets }) => tickets.map(({ seatNo }) => seatNo)))
  let row = 0
  while (seatNumbersFromRow(row, ride, places).some(number => taken.has(number)))
    row += ROWS_PER_GROUP
  return seatNumbersFromRow(row, ride, places)
}
