import { chinaDay, chinaMidnight } from './china'
import { DAY_MS, readMoment } from './time'

export interface Repeated {
  openRoomTime: string
  expirationTime: string
  /** Weekdays, "1,3,5" from Monday on, "0" for none */
  repeatTime: string
}

/** Nobody's calendar has room for more days of one announcement. */
const LONGEST_DAYS = 366

/** When an announced broadcast begins, each time until the announcement ends: on the weekdays in China on which it comes again, else once */
export function occurrences({ openRoomTime, expirationTime, repeatTime }: Repeated): number[] {
  const [start, end] = [readMoment(openRoomTime), readMoment(expirationTime)]
  const days = new Set(repeatTime.split(',').filter(day => /^[1-7]$/.test(day)).map(day => Number(day) % 7))
  if (!days.size)
    return [start]
  const first = chinaMidnight(start)
  const found: number[] = []
  // The first day counts at the start itself, each later one from its midnight on.
  for (let day = 0; day < LONGEST_DAYS; day++) {
    const midnight = first + day * DAY_MS
    // A time that is none ends it too.
    if (!((day ? midnight : start) <= end))
      break
    if (days.has(new Date(chinaDay(midnight)).getUTCDay()))
      found.push(midnight + start - first)
  }
  return found
}

/** The next time, if there is one. It begins on the day that was named, whatever its weekday. */
export const nextOccurrence = (repeated: Repeated, now: number): number | undefined =>
  [readMoment(repeated.openRoomTime), ...occurrences(repeated)].find(time => time > now)
