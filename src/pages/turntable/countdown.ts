import { twoDigits } from '@/common/time/time'

/** What is left, in whole hours, minutes and seconds: "49:59:59" */
export function timeLeft(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(':')
}

const TURNS = [4, 13] as const
/** The whole turns that every draw of one visit takes */
export const drawTurns = (): number => TURNS[0] + Math.floor(Math.random() * (TURNS[1] - TURNS[0] + 1))

/**
 * Where the wheel comes to rest, so that the place `at` of `count` stands under the pointer: after whole turns, and a
 * little beside its middle, now on one side and now on the other, but never on a neighbour.
 */
export function restingAngle(at: number, count: number, spins: number, turns: number, luck: () => number = Math.random): number {
  const width = 360 / count
  const beside = 1 + luck() * (width / 2 - 3.5)
  return width / 2 + 360 * turns - width * at + (spins % 2 ? -beside : beside)
}
