import type { Position } from './grid'
import { CITIES } from './cities'
import { metresBetween, seededRandom } from './grid'

/** Roads pass through cities that lengthen the way by at most 10%. */
const MAX_DETOUR = 1.1
const MIN_DISTANCE_M = 90_000
const POINTS_PER_SECTION = 14

const between = (one: number, other: number, share: number) => one + (other - one) * share

/** The route of a truck between two positions, through cities on the way */
export function routeBetween(from: Position, to: Position): Position[] {
  const direct = metresBetween(from, to)
  const stops: Position[] = [from]
  const passed = CITIES
    .filter(city => metresBetween(from, city) + metresBetween(city, to) < direct * MAX_DETOUR)
    .sort((one, other) => metresBetween(from, one) - metresBetween(from, other))
  for (const city of [...passed, to]) {
    const isEnd = city === to
    if (isEnd || (metresBetween(stops.at(-1)!, city) > MIN_DISTANCE_M && metresBetween(city, to) > MIN_DISTANCE_M))
      stops.push(city)
  }
  return stops.slice(1).flatMap((stop, at) => {
    const start = stops[at]
    const bend = (seededRandom(at, Math.round(start.longitude * 100)) - 0.5) * 0.22
    return Array.from({ length: POINTS_PER_SECTION }, (_, step): Position => {
      const share = step / (POINTS_PER_SECTION - 1)
      const aside = Math.sin(share * Math.PI) * bend + Math.sin(share * Math.PI * 5) * 0.012
      return {
        longitude: between(start.longitude, stop.longitude, share) - (stop.latitude - start.latitude) * aside,
        latitude: between(start.latitude, stop.latitude, share) + (stop.longitude - start.longitude) * aside,
      }
    })
  })
}
