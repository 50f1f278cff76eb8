import type { Ride } from '../world/trains'
import type { Berth, SeatClass, TrainSeatRequest } from '@/wire/trains'
import { twoDigits } from '@/common/time/time'
import { SEAT_LETTERS } from '@/wire/trains'
import { Refusal } from '../refusal'
import { trainOrders } from '../world/trains'

/** The seat or berth of one passenger, and its price */
export interface PricedSeatChoice {
  price: string
  /** In sleepers, the name of the berth: upper, middle or lower */
  berth?: string
  /** The chosen row (1 or 2) and seat letter, such as "1A" */
  code?: string
}

/** Parses how many berths of each kind the user wants, one digit each; returns one berth for each passenger. */
function parseBerths(kinds: Berth[], counts: string, byType: boolean): Berth[] {
  const count = (kind: Berth, at: number) => Number(counts[byType ? kind.sleeperType - 1 : at]) || 0
  return kinds.flatMap((kind, at) => Array.from({ length: count(kind, at) }, () => kind))
}

/**
 * Returns each passenger's chosen seat or berth with its price. The request has one digit for each kind of berth: with
 * `byType` in the order lower, middle, upper (new orders with a single train), otherwise in the order of the price list
 * (round trips, ticket changes).
 */
export function parseAndPriceSeatChoices({ seatType, ticketPrice, otherSeats }: SeatClass, request: TrainSeatRequest, byType: boolean): PricedSeatChoice[] {
  const { passengerIds, chooseSeats, chooseSleeper } = request
  if (otherSeats) {
    const berths = parseBerths(otherSeats, chooseSleeper, byType)
    if (berths.length !== passengerIds.length)
      throw new Refusal('请选择铺位')
    return berths.map(({ ticketPrice, sleeperTypeName }) => ({ price: ticketPrice, berth: sleeperTypeName }))
  }
  const letters = SEAT_LETTERS[seatType]?.join('') ?? ''
  const codes = [...new Set(chooseSeats.match(/[12][A-F]/g) ?? [])].filter(code => letters.includes(code[1]))
  return passengerIds.map((_, at) => ({ price: ticketPrice, code: codes[at] }))
}

/** A booking's seats fill at most four rows: two for chosen seats, and two for passengers who haven't chosen. */
const ROWS_PER_GROUP = 4
const SELECTABLE_ROWS = 2
const ROWS = 16
const FIRST_CARRIAGE = 2
/** Seat letters of classes in which passengers can't choose their seats */
const DEFAULT_LETTERS = 'ABCDF'

const isSameTrainAndClass = (one: Ride, other: Ride) =>
  one.train.trainNo === other.train.trainNo && one.train.fromDateTime === other.train.fromDateTime && one.seatType === other.seatType

/** Returns all users' other bookings for the same train and class, including cancelled ones. */
export const otherBookingsOnSameTrain = (ride: Ride): Ride[] =>
  trainOrders.all().flatMap(({ rides, changes }) => [...rides, ...changes]).filter(one => one !== ride && isSameTrainAndClass(one, ride))

function seatNumbersFromRow(row: number, { seatType }: Ride, places: PricedSeatChoice[]): string[] {
  const carriage = `${twoDigits(FIRST_CARRIAGE + Math.floor(row / ROWS))}车`
  const firstRow = row % ROWS + 1
  const letters = SEAT_LETTERS[seatType]?.join('') ?? DEFAULT_LETTERS
  const isChosen = places.some(({ code }) => code)
  return places.map(({ berth, code }, at) => {
    // A row has only one berth of each kind, so the second upper berth is in the next row.
    if (berth)
      return `${carriage}${twoDigits(firstRow + places.slice(0, at).filter(one => one.berth === berth).length)}号${berth}`
    if (code)
      return `${carriage}${twoDigits(firstRow + Number(code[0]) - 1)}${code[1]}号`
    return `${carriage}${twoDigits(firstRow + (isChosen ? SELECTABLE_ROWS : 0) + Math.floor(at / letters.length))}${letters[at % letters.length]}号`
  })
}

/** Returns a seat number for each passenger: free seats close together, or "no seat" if they are standing. */
export function pickFreeSeatNumbers(ride: Ride, places: PricedSeatChoice[], standing: boolean): string[] {
  if (standing)
    return places.map(() => `${twoDigits(FIRST_CARRIAGE)}车无座`)
  const taken = new Set(otherBookingsOnSameTrain(ride).flatMap(({ tickets }) => tickets.map(({ seatNo }) => seatNo)))
  let row = 0
  while (seatNumbersFromRow(row, ride, places).some(number => taken.has(number)))
    row += ROWS_PER_GROUP
  return seatNumbersFromRow(row, ride, places)
}
