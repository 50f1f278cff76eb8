import { twoDigits } from '@/common/time/time'

/** Formats the remaining time as hours, minutes and seconds, for example "49:59:59". */
export function formatTimeLeft(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(':')
}

const MIN_AND_MAX_TURNS = [4, 13] as const
/** Returns a random number of full turns. The wheel page uses it for all its spins, so that they are equally fast. */
export const pickRandomTurnCount = (): number => MIN_AND_MAX_TURNS[0] + Math.floor(Math.random() * (MIN_AND_MAX_TURNS[1] - MIN_AND_MAX_TURNS[0] + 1))

/**
 * Returns the angle at which prize number `at` of `count` stops under the pointer, after some full turns. It is a
 * random place in the prize's sector, alternately before and after the middle.
 */
export function calculateFinalAngle(at: number, count: number, spins: number, turns: number, random: () => number = Math.random): number {
  const sectorAngle = 360 / count
  const offset = 1 + random() * (sectorAngle / 2 - 3.5)
  return sectorAngle / 2 + 360 * turns - sectorAngle * at + (spins % 2 ? -offset : offset)
}
