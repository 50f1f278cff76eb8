import { formatChinaDate, startOfChinaDay } from './china'
import { DAY_MS, parseTime } from './time'

export interface RepeatedBroadcast {
  openRoomTime: string
  expirationTime: string
  /** Weekdays such as "1,3,5", starting with Monday; "0" for none */
  repeatTime: string
}

/** Limits how many days are generated. */
const MAX_DAYS = 366

/** The start times of a scheduled broadcast: once, or on each selected weekday in China until it expires */
export function calculateOccurrences({ openRoomTime, expirationTime, repeatTime }: RepeatedBroadcast): number[] {
  const [start, end] = [parseTime(openRoomTime), parseTime(expirationTime)]
  const days = new Set(repeatTime.split(',').filter(day => /^[1-7]$/.test(day)).map(day => Number(day) % 7))
  if (!days.size)
    return [start]
  const first = startOfChinaDay(start)
  const found: number[] = []
  // Compare the first day by its start time, later ones by midnight.
  for (let day = 0; day < MAX_DAYS; day++) {
    const midnight = first + day * DAY_MS
    // This also ends the loop if a time is invalid.
    if (!((day ? midnight : start) <= end))
      break
    if (days.has(new Date(formatChinaDate(midnight)).getUTCDay()))
      found.push(midnight + start - first)
  }
  return found
}

/** The next start time, if any. The first one counts whatever its weekday. */
export const nextOccurrence = (repeated: RepeatedBroadcast, now: number): number | undefined =>
  [parseTime(repeated.openRoomTime), ...calculateOccurrences(repeated)].find(time => time > now)
