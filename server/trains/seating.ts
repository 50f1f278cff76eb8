import type { Ride } from '../world/trains'
import type { Berth, SeatClass, SeatRequest } from '@/wire/trains'
import { twoDigits } from '@/common/time/time'
import { SEAT_LETTERS } from '@/wire/trains'
import { Refusal } from '../refusal'
import { trainOrders } from '../world/trains'

/** What each passenger of a request gets */
export interface Place {
  price: string
  /** Of a sleeper */
  berth?: string
  /** "1A", as it was chosen */
  code?: string
}

/** The berths that a text counts, one a passenger */
function berthsOf(kinds: Berth[], counts: string, byType: boolean): Berth[] {
  const count = (kind: Berth, at: number) => Number(counts[byType ? kind.sleeperType - 1 : at]) || 0
  return kinds.flatMap((kind, at) => Array.from({ length: count(kind, at) }, () => kind))
}

/** `byType`: how a request for a single train counts its berths */
export function placesFor({ seatType, ticketPrice, otherSeats }: SeatClass, request: SeatRequest, byType: boolean): Place[] {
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

/** Of these rows the first two are there to choose from. */
const ROWS_EACH = 4
const CHOSEN_ROWS = 2
const ROWS = 16
const FIRST_CARRIAGE = 2
/** Of classes in which nobody chooses */
const LONG_ROW = 'ABCDF'

const isSame = (one: Ride, other: Ride) =>
  one.train.trainNo === other.train.trainNo && one.train.fromDateTime === other.train.fromDateTime && one.seatType === other.seatType

/** Those who hold seats of the same class on the same train */
export const othersOn = (ride: Ride): Ride[] =>
  trainOrders.all().flatMap(({ rides, changes }) => [...rides, ...changes]).filter(one => one !== ride && isSame(one, ride))

function numbersFrom(row: number, { seatType }: Ride, places: Place[]): string[] {
  const carriage = `${twoDigits(FIRST_CARRIAGE + Math.floor(row / ROWS))}车`
  const firstRow = row % ROWS + 1
  const letters = SEAT_LETTERS[seatType]?.join('') ?? LONG_ROW
  const isChosen = places.some(({ code }) => code)
  return places.map(({ berth, code }, at) => {
    // A row has one berth of each kind.
    if (berth)
      return `${carriage}${twoDigits(firstRow + places.slice(0, at).filter(one => one.berth === berth).length)}号${berth}`
    if (code)
      return `${carriage}${twoDigits(firstRow + Number(code[0]) - 1)}${code[1]}号`
    return `${carriage}${twoDigits(firstRow + (isChosen ? CHOSEN_ROWS : 0) + Math.floor(at / letters.length))}${letters[at % letters.length]}号`
  })
}

/** Seats that nobody else has been given, for people who travel together */
export function seatNumbers(ride: Ride, places: Place[], standing: boolean): string[] {
  if (standing)
    return places.map(() => `${twoDigits(FIRST_CARRIAGE)}车无座`)
  const taken = new Set(othersOn(ride).flatMap(({ tickets }) => tickets.map(({ seatNo }) => seatNo)))
  let row = 0
  while (numbersFrom(row, ride, places).some(number => taken.has(number)))
    row += ROWS_EACH
  return numbersFrom(row, ride, places)
}
