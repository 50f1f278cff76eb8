import type { Position } from './plan'
import { CITIES } from './cities'
import { dice, metresBetween } from './plan'

/** Roads lead through cities as long as that is no great way round. */
const DETOUR = 1.1
const APART_M = 90_000
const BENDS = 14

const between = (one: number, other: number, share: number) => one + (other - one) * share

/** The way that a truck takes, through the cities that lie on it */
export function roadBetween(from: Position, to: Position): Position[] {
  const direct = metresBetween(from, to)
  const stops: Position[] = [from]
  const passed = CITIES
    .filter(city => metresBetween(from, city) + metresBetween(city, to) < direct * DETOUR)
    .sort((one, other) => metresBetween(from, one) - metresBetween(from, other))
  for (const city of [...passed, to]) {
    const isEnd = city === to
    if (isEnd || (metresBetween(stops.at(-1)!, city) > APART_M && metresBetween(city, to) > APART_M))
      stops.push(city)
  }
  return stops.slice(1).flatMap((stop, at) => {
    const start = stops[at]
    const bend = (dice(at, Math.round(start.longitude * 100)) - 0.5) * 0.22
    return Array.from({ length: BENDS }, (_, step): Position => {
      const share = step / (BENDS - 1)
      const aside = Math.sin(share * Math.PI) * bend + Math.sin(share * Math.PI * 5) * 0.012
      return {
        longitude: between(start.longitude, stop.longitude, share) - (stop.latitude - start.latitude) * aside,
        latitude: between(start.latitude, stop.latitude, share) + (stop.longitude - start.longitude) * aside,
      }
    })
  })
}
