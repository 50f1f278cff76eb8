/*
 * Computes a made-up but repeatable truck route. It first chooses stops among the cities near the
 * direct line, then turns each section between two stops into a slightly winding row of points.
 */
import type { Position } from './grid'
import { CITIES } from './cities'
import { metresBetween, seededRandomNumber } from './grid'

/** A route passes through a city if that makes it at most 10% longer. */
const MAX_DETOUR = 1.1
/**
 * A city becomes a stop only if it is farther than this from both the previous stop and the
 * destination.
 */
const MIN_DISTANCE_M = 90_000
const POINTS_PER_SECTION = 14

const interpolate = (one: number, other: number, share: number) => one + (other - one) * share

/** Returns the points of a truck's route between two positions, through cities on the way. */
export function createTruckRoutePoints(from: Position, to: Position): Position[] {
  const direct = metresBetween(from, to)
  const stops: Position[] = [from]
  const citiesOnWay = CITIES
    .filter(city => metresBetween(from, city) + metresBetween(city, to) < direct * MAX_DETOUR)
    .sort((one, other) => metresBetween(from, one) - metresBetween(from, other))
  for (const city of [...citiesOnWay, to]) {
    const isEnd = city === to
    if (isEnd || (metresBetween(stops.at(-1)!, city) > MIN_DISTANCE_M && metresBetween(city, to) > MIN_DISTANCE_M))
      stops.push(city)
  }
  return stops.slice(1).flatMap((stop, at) => {
    // `slice(1)` shifts the index by one, so `stops[at]` is the stop before `stop`.
    const start = stops[at]
    const bend = (seededRandomNumber(at, Math.round(start.longitude * 100)) - 0.5) * 0.22
    return Array.from({ length: POINTS_PER_SECTION }, (_, step): Position => {
      const share = step / (POINTS_PER_SECTION - 1)
      // Both sines vanish at shares 0 and 1, so sections meet at their stops.
      const sidewaysShift = Math.sin(share * Math.PI) * bend + Math.sin(share * Math.PI * 5) * 0.012
      return {
        longitude: interpolate(start.longitude, stop.longitude, share) - (stop.latitude - start.latitude) * sidewaysShift,
        latitude: interpolate(start.latitude, stop.latitude, share) + (stop.longitude - start.longitude) * sidewaysShift,
      }
    })
  })
}
