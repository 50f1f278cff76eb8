import type { RepeatedBroadcast } from '@/common/time/broadcastStarts'
import type { ForeshowCard, ImRoomForeshow } from '@/wire/liveHall'
import { findNextBroadcastStart } from '@/common/time/broadcastStarts'
import { formatChinaDate, formatChinaTime, startOfChinaDay } from '@/common/time/china'
import { serverNow } from '@/common/time/serverTime'
import { DAY_MS, formatDate, parseTimeOrNow, startOfLocalDay } from '@/common/time/time'
import { convertRepeatTime, parseWeekdayNames, parseWeekdays } from '@/common/time/weekdays'

/**
 * When a broadcast takes place, in the time zone of this device. The server and the cards in chats have China's time
 * instead, where the broadcast may fall on another day.
 */
interface LocalSchedule {
  /** The first start, in milliseconds */
  start: number
  /** The midnight at which the last day begins */
  lastDay: number
  /** The weekdays on which the broadcast repeats: 1 for Monday to 7 for Sunday */
  days: number[]
}

/** Returns by how many days the date in China is ahead of the local one at this time: -1, 0 or 1. */
const daysAheadInChina = (time: number) => Math.round((Date.parse(formatChinaDate(time)) - Date.parse(formatDate(time))) / DAY_MS)

const shiftWeekdays = (days: number[], by: number) => by ? days.map(day => (day + by + 6) % 7 + 1).toSorted() : days

export function parseSchedule({ openRoomTime, expirationTime, repeatTime }: RepeatedBroadcast): LocalSchedule {
  const start = parseTimeOrNow(openRoomTime)
  const lastStart = startOfChinaDay(parseTimeOrNow(expirationTime)) + start - startOfChinaDay(start)
  return { start, lastDay: startOfLocalDay(lastStart), days: shiftWeekdays(parseWeekdays(repeatTime), -daysAheadInChina(start)) }
}

export function serializeSchedule({ start, lastDay, days }: LocalSchedule): RepeatedBroadcast {
  const dayAfter = new Date(lastDay).setHours(24)
  const lastStart = start + Math.floor((dayAfter - 1 - start) / DAY_MS) * DAY_MS
  return {
    openRoomTime: formatChinaTime(start),
    expirationTime: formatChinaTime(startOfChinaDay(lastStart)),
    repeatTime: shiftWeekdays(days, daysAheadInChina(start)).join(',') || '0',
  }
}

/** Formats the time of a start and the weekdays on which it repeats. `days` are the weekdays in China. */
function formatStart(start: number, days: number[]): string {
  const names = convertRepeatTime(shiftWeekdays(days, -daysAheadInChina(start)).join(','))
  return `${names && `每周 ${names}`}${formatDate(start, 'hh:MM')}`
}

/**
 * Formats when a broadcast takes place: "每周 一三20:30" or "20:30". Uses the next start, because outside China the time
 * changes between summer and winter.
 */
export const formatSchedule = (broadcast: RepeatedBroadcast): string =>
  formatStart(findNextBroadcastStart(broadcast, serverNow()) ?? parseTimeOrNow(broadcast.openRoomTime), parseWeekdays(broadcast.repeatTime))

/** Returns the card that shares a scheduled broadcast in chats, with its times as text. */
export const createScheduledBroadcastShareCard = (foreshow: ImRoomForeshow): ForeshowCard & ImRoomForeshow => ({
  ...foreshow,
  openRoomTime: formatChinaTime(parseTimeOrNow(foreshow.openRoomTime)).slice(11, 16),
  expirationTime: formatChinaDate(parseTimeOrNow(foreshow.expirationTime)),
  repeatTime: convertRepeatTime(foreshow.repeatTime),
})

/** Formats the time on a card like `formatSchedule`. If somebody has sent another text as the time, shows that. */
export function formatScheduleOfCard({ openRoomTime, repeatTime }: Pick<ForeshowCard, 'openRoomTime' | 'repeatTime'>): string {
  const start = /^\d\d:\d\d$/.test(openRoomTime) ? parseTimeOrNow(`${formatChinaDate(serverNow())} ${openRoomTime}`) : Number.NaN
  return Number.isNaN(start) ? openRoomTime.slice(0, 20) : formatStart(start, parseWeekdayNames(repeatTime))
}
