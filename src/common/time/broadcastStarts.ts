import { formatChinaDate, startOfChinaDay } from './china'
import { DAY_MS, parseTimeOrNow } from './time'
import { parseWeekdays } from './weekdays'

export interface RepeatedBroadcast {
  openRoomTime: string
  expirationTime: string
  /** The weekdays on which the broadcast repeats, such as "1,3,5" with 1 for Monday; "0" if it doesn't repeat */
  repeatTime: string
}

/** Start times are calculated for at most this many days. */
const MAX_DAYS = 366

/**
 * Returns the start times of a scheduled broadcast: a single one, or one on each selected weekday in China until it
 * expires.
 */
export function calculateBroadcastStarts({ openRoomTime, expirationTime, repeatTime }: RepeatedBroadcast): number[] {
  const [start, end] = [parseTimeOrNow(openRoomTime), parseTimeOrNow(expirationTime)]
  const days = new Set(parseWeekdays(repeatTime).map(day => day % 7))
  if (!days.size)
    return [start]
  const firstMidnight = startOfChinaDay(start)
  const starts: number[] = []
  // The first broadcast must start by `expirationTime`. For later ones, it is enough if their day begins by then.
  for (let day = 0; day < MAX_DAYS; day++) {
    const midnight = firstMidnight + day * DAY_MS
    // Written with `!`, because an invalid time is NaN: any comparison with it is false, which ends the loop.
    if (!((day ? midnight : start) <= end))
      break
    if (days.has(new Date(formatChinaDate(midnight)).getUTCDay()))
      starts.push(midnight + start - firstMidnight)
  }
  return starts
}

/**
 * Returns the first start time after `now`, if any. The very first broadcast takes place even if its weekday isn't
 * selected.
 */
export const findNextBroadcastStart = (repeated: RepeatedBroadcast, now: number): number | undefined =>
  [parseTimeOrNow(repeated.openRoomTime), ...calculateBroadcastStarts(repeated)].find(time => time > now)
