import type { RailCity } from './stations'
import type { SeatClass, TrainListing, TrainStop, TrainType } from '@/wire/trains'
import { formatChinaTime } from '@/common/time/china'
import { parseTimeOrNow, twoDigits } from '@/common/time/time'
import { SEAT_TYPE } from '@/wire/trains'
import { metresBetween, pickSeeded, seededRandomNumber } from '../map/grid'
import { findCityByStationOrName, RAIL_CITIES } from './stations'

/** An invented timetable. Trains are computed from stations and day, so every request returns the same ones. */

interface TrainKind {
  code: string
  name: string
  kmh: number
  /** Price per kilometre in the cheapest class, in yuan */
  fare: number
  fast: boolean
}

const KINDS: readonly TrainKind[] = [
  { code: 'G', name: '高铁', kmh: 285, fare: 0.45, fast: true },
  { code: 'D', name: '动车', kmh: 175, fare: 0.31, fast: true },
  { code: 'Z', name: '直达', kmh: 112, fare: 0.13, fast: false },
  { code: 'T', name: '特快', kmh: 95, fare: 0.12, fast: false },
  { code: 'K', name: '快速', kmh: 72, fare: 0.11, fast: false },
]
const [G, D, ...SLOW] = KINDS

export const trainTypeOptions = (): TrainType[] => KINDS.map(({ code, name }) => ({ type: code, name }))

const HARD_SEAT = 5
const HARD_SLEEPER = 6
const SOFT_SLEEPER = 7

/** Cities without any train between them, to try out an empty list */
const UNCONNECTED_CITIES = new Set(['三亚', '拉萨'])
/** Cities on an island. Only slow trains connect them with the mainland. */
const ISLAND_CITIES = new Set(['海口', '三亚'])
const needsSlowTrain = (from: RailCity, to: RailCity) => ISLAND_CITIES.has(from.name) !== ISLAND_CITIES.has(to.name) || from.name === '拉萨' || to.name === '拉萨'

const DAY_MIN = 24 * 60
const FIRST_MIN = 6 * 60
const LAST_MIN = 23 * 60 + 50
const MIN_TRAINS = 10
/** How many times longer the rails are than the straight line between two cities */
const RAIL_FACTOR = 1.2
const STOP_MIN = 2

const railKm = (one: RailCity, other: RailCity) => metresBetween(one, other) / 1000 * RAIL_FACTOR

/** Returns the stations of a city where fast trains stop, or those where slow trains stop. */
function stationsFor({ name, stations }: RailCity, fast: boolean): string[] {
  const fitting = stations.filter(station => (station === name) !== fast)
  return fitting.length ? fitting : stations
}

interface Run {
  from: RailCity
  to: RailCity
  /** Index of this train among all trains from one city to the other on a day */
  place: number
  kind: TrainKind
  fromStation: string
  toStation: string
  /** Departure, in minutes after midnight */
  leaves: number
  takes: number
}

const indexOfCity = (one: RailCity) => RAIL_CITIES.indexOf(one)

function runsBetween(from: RailCity, to: RailCity): Run[] {
  if (from === to || (UNCONNECTED_CITIES.has(from.name) && UNCONNECTED_CITIES.has(to.name)))
    return []
  const fastPairs = stationsFor(from, true).length * stationsFor(to, true).length
  const count = Math.max(MIN_TRAINS, fastPairs * 3)
  const distance = railKm(from, to)
  return Array.from({ length: count }, (_, place) => {
    const leaves = Math.round(FIRST_MIN + (place + seededRandomNumber(indexOfCity(from), indexOfCity(to), place)) * (LAST_MIN - FIRST_MIN) / count)
    const minutes = ({ kmh }: TrainKind) => Math.max(12, Math.round(distance / kmh * 60))
    const preferredKind = place % 5 === 4 ? pickSeeded(SLOW, indexOfCity(from), indexOfCity(to), place) : place % 3 === 2 ? D : G
    // Fast trains must arrive before midnight: a slow train replaces one that would be later.
    const kind = preferredKind.fast && (needsSlowTrain(from, to) || leaves + minutes(preferredKind) > DAY_MIN) ? pickSeeded(SLOW, place, indexOfCity(to)) : preferredKind
    const [starts, ends] = [stationsFor(from, kind.fast), stationsFor(to, kind.fast)]
    return {
      from,
      to,
      place,
      kind,
      fromStation: starts[place % starts.length],
      toStation: ends[Math.floor(place / starts.length) % ends.length],
      leaves,
      takes: minutes(kind),
    }
  })
}

const roundToHalf = (yuan: number) => Math.round(yuan * 2) / 2
/** Numbers of free seats, chosen so that every list has classes with none, few and many left */
const FREE_SEATS = [21, 20, 0, 68, 5, 132, 12, 33]

function seatsOf({ kind, from, to, place }: Run, day: number): SeatClass[] {
  const price = Math.max(9.5, roundToHalf(railKm(from, to) * kind.fare))
  const left = (of: number) => FREE_SEATS[(place + of * 3 + day) % FREE_SEATS.length]
  const seat = (seatType: number, seatTypeName: string, times: number, of: number) =>
    ({ seatType, seatTypeName, ticketPrice: String(roundToHalf(price * times)), leftTicketNum: left(of), trainsType: 1 })
  /** Creates a class with berths. `kinds` lists them from top to bottom: each costs 5% more than the one above it. */
  const sleeper = (seatType: number, seatTypeName: string, times: number, of: number, kinds: [number, string][]) => {
    const otherSeats = kinds.map(([sleeperType, sleeperTypeName], above) =>
      ({ sleeperType, sleeperTypeName, ticketPrice: String(roundToHalf(price * times * (1 + above * 0.05))) }))
    return { ...seat(seatType, seatTypeName, times, of), trainsType: 2, otherSeats }
  }
  const standing = place % 3 === 0 ? [seat(SEAT_TYPE.none, '无座', 1, 3)] : []
  if (kind.fast)
    return [seat(SEAT_TYPE.second, '二等座', 1, 0), seat(SEAT_TYPE.first, '一等座', 1.6, 1), ...kind === G ? [seat(SEAT_TYPE.business, '商务座', 3.2, 2)] : [], ...standing]
  return [
    seat(HARD_SEAT, '硬座', 1, 0),
    sleeper(HARD_SLEEPER, '硬卧', 1.8, 1, [[3, '上铺'], [2, '中铺'], [1, '下铺']]),
    sleeper(SOFT_SLEEPER, '软卧', 2.8, 2, [[3, '上铺'], [1, '下铺']]),
    ...standing,
  ]
}

const MAX_EXTENSION_KM = 600
const MAX_STOPS = 6
const MAX_DETOUR = 1.03
const isOnTheWay = (from: RailCity, one: RailCity, to: RailCity) => one !== from && one !== to && railKm(from, one) + railKm(one, to) < railKm(from, to) * MAX_DETOUR

/** Cities on the way between two others, in travel order */
function citiesBetween(from: RailCity, to: RailCity): RailCity[] {
  const way: RailCity[] = []
  for (const one of RAIL_CITIES.filter(one => isOnTheWay(from, one, to)).sort((one, other) => railKm(from, one) - railKm(from, other))) {
    if (isOnTheWay(way.at(-1) ?? from, one, to))
      way.push(one)
  }
  return way
}

/**
 * Returns the city where a train that stops at `at` on its way to `to` has started; undefined if it starts at `at`.
 * With the two swapped, returns where the train ends. The choice is random; `numbers` are its seed.
 */
function pickOuterCity(at: RailCity, to: RailCity, ...numbers: number[]): RailCity | undefined {
  const candidates = RAIL_CITIES.filter(one => railKm(one, at) < MAX_EXTENSION_KM && isOnTheWay(one, at, to))
  return seededRandomNumber(...numbers) < 0.5 || !candidates.length ? undefined : pickSeeded(candidates, ...numbers, 1)
}

const formatTimeOfDay = (minutes: number) => {
  const ofDay = ((Math.round(minutes) % DAY_MIN) + DAY_MIN) % DAY_MIN
  return [Math.floor(ofDay / 60), ofDay % 60].map(twoDigits).join(':')
}

function createStops({ from, to, place, kind, fromStation, toStation, leaves, takes }: Run): TrainStop[] {
  const numbers = [indexOfCity(from), indexOfCity(to), place]
  const [before, after] = [pickOuterCity(from, to, ...numbers, 2), pickOuterCity(to, from, ...numbers, 3)]
  const way = citiesBetween(from, to)
  const step = Math.max(1, way.length / MAX_STOPS)
  const chosen = way.filter((_, at) => Math.floor(at / step) !== Math.floor((at - 1) / step))
  const minutesTo = (one: RailCity) => railKm(from, one) / kind.kmh * 60
  const name = (one: RailCity) => stationsFor(one, kind.fast)[place % stationsFor(one, kind.fast).length]
  const stops = [
    ...before ? [{ name: name(before), comes: leaves - minutesTo(before) - STOP_MIN }] : [],
    { name: fromStation, comes: leaves - STOP_MIN },
    ...chosen.map(one => ({ name: name(one), comes: leaves + takes * railKm(from, one) / (railKm(from, one) + railKm(one, to)) })),
    { name: toStation, comes: leaves + takes },
    ...after ? [{ name: name(after), comes: leaves + takes + railKm(to, after) / kind.kmh * 60 }] : [],
  ]
  return stops.map(({ name, comes }) => ({ stationName: name, arriveTime: formatTimeOfDay(comes), startTime: formatTimeOfDay(comes + STOP_MIN), interval: `${STOP_MIN}分钟` }))
}

const encodeNumbers = (...numbers: number[]) => numbers.map(number => number.toString(36).padStart(2, '0')).join('')
const MAX_TRAIN_NUMBER = 8998

function toTrainListing(run: Run, day: string): TrainListing {
  const { from, to, place, kind, fromStation, toStation, leaves, takes } = run
  const midnight = parseTimeOrNow(day)
  const time = (minutes: number) => formatChinaTime(midnight + minutes * 60_000)
  const stops = createStops(run)
  return {
    trainNo: encodeNumbers(indexOfCity(from), indexOfCity(to), place),
    trainCode: kind.code + (1 + (indexOfCity(from) * 631 + indexOfCity(to) * 97 + place * 37) % MAX_TRAIN_NUMBER),
    fromTime: formatTimeOfDay(leaves),
    toTime: formatTimeOfDay(leaves + takes),
    fromStation,
    toStation,
    beginStation: stops[0].stationName,
    endStation: stops.at(-1)!.stationName,
    runTime: [Math.floor(takes / 60), takes % 60].map(twoDigits).join(':'),
    arrive_days: Math.floor((leaves + takes) / DAY_MIN),
    fromDateTime: time(leaves),
    toDateTime: time(leaves + takes),
    isSupportChooseSeat: kind.fast,
    isSupportChooseSleeper: !kind.fast,
    Seats: seatsOf(run, Math.floor(midnight / 86_400_000)),
  }
}

/** Returns all trains of a day between two stations. The name of a city stands for all its stations. */
export function trainsBetween(fromName: string, toName: string, day: string): TrainListing[] {
  const [from, to] = [findCityByStationOrName(fromName), findCityByStationOrName(toName)]
  if (!from || !to)
    return []
  const fits = (station: string, name: string, of: RailCity) => name === of.name || name === station
  return runsBetween(from, to)
    .filter(({ fromStation, toStation }) => fits(fromStation, fromName, from) && fits(toStation, toName, to))
    .map(run => toTrainListing(run, day))
    .sort((one, other) => one.fromDateTime < other.fromDateTime ? -1 : 1)
}

export function stopsOfTrain(trainNo: string): TrainStop[] {
  const [from, to, place] = [0, 2, 4].map(at => Number.parseInt(trainNo.slice(at, at + 2), 36))
  const run = RAIL_CITIES[from] && RAIL_CITIES[to] && runsBetween(RAIL_CITIES[from], RAIL_CITIES[to])[place]
  return run ? createStops(run) : []
}

/** Returns the name of the gate at which passengers wait for a train. */
export const boardingGateOf = (trainNo: string): string => `检票口${1 + Number.parseInt(trainNo, 36) % 24}${Number.parseInt(trainNo, 36) % 2 ? 'A' : 'B'}`
