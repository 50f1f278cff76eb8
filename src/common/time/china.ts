import { DAY_MS } from './time'

/** China has one time, eight hours ahead, all year. */
const AHEAD_MS = 8 * 3600_000

/** As servers write a time: "2027-01-31 20:05:00", without a zone */
export const chinaTime = (time: number): string => new Date(time + AHEAD_MS).toISOString().slice(0, 19).replace('T', ' ')

/** The day there: "2027-01-31" */
export const chinaDay = (time: number): string => chinaTime(time).slice(0, 10)

/** When that day began */
export const chinaMidnight = (time: number): number => Math.floor((time + AHEAD_MS) / DAY_MS) * DAY_MS - AHEAD_MS
