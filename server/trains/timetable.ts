import type { RailCity } from './stations'
import type { SeatClass, TrainListing, TrainStop, TrainType } from '@/wire/trains'
import { chinaTime } from '@/common/time/china'
import { readMoment, twoDigits } from '@/common/time/time'
import { SEAT } from '@/wire/trains'
import { dice, metresBetween, pick } from '../map/plan'
import { CITIES, cityOf } from './stations'

/** Trains follow from their stations and the day: whoever asks again finds the same ones. */

interface Kind {
  code: string
  name: string
  kmh: number
  /** Yuan for a kilometre in the cheapest class */
  fare: number
  fast: boolean
}

const KINDS: readonly Kind[] = [
  { code: 'G', name: '高铁', kmh: 285, fare: 0.45, fast: true },
  { code: 'D', name: '动车', kmh: 175, fare: 0.31, fast: true },
  { code: 'Z', name: '直达', kmh: 112, fare: 0.13, fast: false },
  { code: 'T', name: '特快', kmh: 95, fare: 0.12, fast: false },
  { code: 'K', name: '快速', kmh: 72, fare: 0.11, fast: false },
]
const [G, D, ...SLOW] = KINDS

export const trainTypes = (): TrainType[] => KINDS.map(({ code, name }) => ({ type: code, name }))

const HARD_SEAT = 5
const HARD_SLEEPER = 6
const SOFT_SLEEPER = 7

/** Nothing runs between these two. */
const APART = new Set(['三亚', '拉萨'])
/** Fast trains go neither over the sea nor up to the highest city. */
const ISLAND = new Set(['海口', '三亚'])
const isFar = (from: RailCity, to: RailCity) => ISLAND.has(from.name) !== ISLAND.has(to.name) || from.name === '拉萨' || to.name === '拉萨'

const DAY_MIN = 24 * 60
const FIRST_MIN = 6 * 60
const LAST_MIN = 23 * 60 + 50
const FEWEST = 10
/** Rails are no straight lines. */
const BEND = 1.2
const STOP_MIN = 2

const km = (one: RailCity, other: RailCity) => metresBetween(one, other) / 1000 * BEND

/** The stations of a city at which fast or slow trains stop */
function stationsFor({ name, stations }: RailCity, fast: boolean): string[] {
  const fitting = stations.filter(station => (station === name) !== fast)
  return fitting.length ? fitting : stations
}

interface Run {
  from: RailCity
  to: RailCity
  /** Its place among those between the two cities */
  place: number
  kind: Kind
  fromStation: string
  toStation: string
  /** Minutes of the day at which it leaves */
  leaves: number
  takes: number
}

const numberOf = (one: RailCity) => CITIES.indexOf(one)

function runsBetween(from: RailCity, to: RailCity): Run[] {
  if (from === to || (APART.has(from.name) && APART.has(to.name)))
    return []
  const fastPairs = stationsFor(from, true).length * stationsFor(to, true).length
  const count = Math.max(FEWEST, fastPairs * 3)
  const distance = km(from, to)
  return Array.from({ length: count }, (_, place) => {
    const leaves = Math.round(FIRST_MIN + (place + dice(numberOf(from), numberOf(to), place)) * (LAST_MIN - FIRST_MIN) / count)
    const minutes = ({ kmh }: Kind) => Math.max(12, Math.round(distance / kmh * 60))
    const wanted = place % 5 === 4 ? pick(SLOW, numberOf(from), numberOf(to), place) : place % 3 === 2 ? D : G
    // Fast tracks rest at night.
    const kind = wanted.fast && (isFar(from, to) || leaves + minutes(wanted) > DAY_MIN) ? pick(SLOW, place, numberOf(to)) : wanted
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

const half = (yuan: number) => Math.round(yuan * 2) / 2
/** Every list has classes with none left, with a few, and with so many that nobody counts them. */
const LEFT = [21, 20, 0, 68, 5, 132, 12, 33]

function seatsOf({ kind, from, to, place }: Run, day: number): SeatClass[] {
  const price = Math.max(9.5, half(km(from, to) * kind.fare))
  const left = (of: number) => LEFT[(place + of * 3 + day) % LEFT.length]
  const seat = (seatType: number, seatTypeName: string, times: number, of: number) =>
    ({ seatType, seatTypeName, ticketPrice: String(half(price * times)), leftTicketNum: left(of), trainsType: 1 })
  /** The cheapest berth first, which is the highest one */
  const sleeper = (seatType: number, seatTypeName: string, times: number, of: number, kinds: [number, string][]) => {
    const otherSeats = kinds.map(([sleeperType, sleeperTypeName], above) =>
      ({ sleeperType, sleeperTypeName, ticketPrice: String(half(price * times * (1 + above * 0.05))) }))
    return { ...seat(seatType, seatTypeName, times, of), trainsType: 2, otherSeats }
  }
  const standing = place % 3 === 0 ? [seat(SEAT.none, '无座', 1, 3)] : []
  if (kind.fast)
    return [seat(SEAT.second, '二等座', 1, 0), seat(SEAT.first, '一等座', 1.6, 1), ...kind === G ? [seat(SEAT.business, '商务座', 3.2, 2)] : [], ...standing]
  return [
    seat(HARD_SEAT, '硬座', 1, 0),
    sleeper(HARD_SLEEPER, '硬卧', 1.8, 1, [[3, '上铺'], [2, '中铺'], [1, '下铺']]),
    sleeper(SOFT_SLEEPER, '软卧', 2.8, 2, [[3, '上铺'], [1, '下铺']]),
    ...standing,
  ]
}

const FARTHEST_KM = 600
const MOST_STOPS = 6
const DETOUR = 1.03
const isOnTheWay = (from: RailCity, one: RailCity, to: RailCity) => one !== from && one !== to && km(from, one) + km(one, to) < km(from, to) * DETOUR

/** Cities between two others, in their order: none leads back. */
function between(from: RailCity, to: RailCity): RailCity[] {
  const way: RailCity[] = []
  for (const one of CITIES.filter(one => isOnTheWay(from, one, to)).sort((one, other) => km(from, one) - km(from, other))) {
    if (isOnTheWay(way.at(-1) ?? from, one, to))
      way.push(one)
  }
  return way
}

/** Where the train comes from, or goes on to: a city from which the way to `to` leads through `at` */
function beyond(at: RailCity, to: RailCity, ...numbers: number[]): RailCity | undefined {
  const found = CITIES.filter(one => km(one, at) < FARTHEST_KM && isOnTheWay(one, at, to))
  return dice(...numbers) < 0.5 || !found.length ? undefined : pick(found, ...numbers, 1)
}

const clock = (minutes: number) => {
  const ofDay = ((Math.round(minutes) % DAY_MIN) + DAY_MIN) % DAY_MIN
  return [Math.floor(ofDay / 60), ofDay % 60].map(twoDigits).join(':')
}

function stopsOf({ from, to, place, kind, fromStation, toStation, leaves, takes }: Run): TrainStop[] {
  const numbers = [numberOf(from), numberOf(to), place]
  const [before, after] = [beyond(from, to, ...numbers, 2), beyond(to, from, ...numbers, 3)]
  const way = between(from, to)
  const step = Math.max(1, way.length / MOST_STOPS)
  const chosen = way.filter((_, at) => Math.floor(at / step) !== Math.floor((at - 1) / step))
  const minutesTo = (one: RailCity) => km(from, one) / kind.kmh * 60
  const name = (one: RailCity) => stationsFor(one, kind.fast)[place % stationsFor(one, kind.fast).length]
  const stops = [
    ...before ? [{ name: name(before), comes: leaves - minutesTo(before) - STOP_MIN }] : [],
    { name: fromStation, comes: leaves - STOP_MIN },
    ...chosen.map(one => ({ name: name(one), comes: leaves + takes * km(from, one) / (km(from, one) + km(one, to)) })),
    { name: toStation, comes: leaves + takes },
    ...after ? [{ name: name(after), comes: leaves + takes + km(to, after) / kind.kmh * 60 }] : [],
  ]
  return stops.map(({ name, comes }) => ({ stationName: name, arriveTime: clock(comes), startTime: clock(comes + STOP_MIN), interval: `${STOP_MIN}分钟` }))
}

const write = (...numbers: number[]) => numbers.map(number => number.toString(36).padStart(2, '0')).join('')
const HIGHEST_CODE = 8998

function listing(run: Run, day: string): TrainListing {
  const { from, to, place, kind, fromStation, toStation, leaves, takes } = run
  const midnight = readMoment(day)
  const time = (minutes: number) => chinaTime(midnight + minutes * 60_000)
  const stops = stopsOf(run)
  return {
    trainNo: write(numberOf(from), numberOf(to), place),
    trainCode: kind.code + (1 + (numberOf(from) * 631 + numberOf(to) * 97 + place * 37) % HIGHEST_CODE),
    fromTime: clock(leaves),
    toTime: clock(leaves + takes),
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

/** All trains of a day between two stations, or between all stations of a city when the city is named */
export function trainsBetween(fromName: string, toName: string, day: string): TrainListing[] {
  const [from, to] = [cityOf(fromName), cityOf(toName)]
  if (!from || !to)
    return []
  const fits = (station: string, name: string, of: RailCity) => name === of.name || name === station
  return runsBetween(from, to)
    .filter(({ fromStation, toStation }) => fits(fromStation, fromName, from) && fits(toStation, toName, to))
    .map(run => listing(run, day))
    .sort((one, other) => one.fromDateTime < other.fromDateTime ? -1 : 1)
}

export function stopsOfTrain(trainNo: string): TrainStop[] {
  const [from, to, place] = [0, 2, 4].map(at => Number.parseInt(trainNo.slice(at, at + 2), 36))
  const run = CITIES[from] && CITIES[to] && runsBetween(CITIES[from], CITIES[to])[place]
  return run ? stopsOf(run) : []
}

/** Where one waits for it */
export const gateOf = (trainNo: string): string => `检票口${1 + Number.parseInt(trainNo, 36) % 24}${Number.parseInt(trainNo, 36) % 2 ? 'A' : 'B'}`
