import { DAY_MS } from './time'

/** In this file, a day is a calendar date as text, such as "2027-01-02", without time or time zone. */
const WEEKDAYS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

const formatDay = (time: number) => new Date(time).toISOString().slice(0, 10)
const parseDay = (day: string) => Date.parse(`${day}T00:00:00Z`)

export const addDays = (day: string, days: number): string => formatDay(parseDay(day) + days * DAY_MS)
/** Returns 0 for Sunday to 6 for Saturday. */
export const getWeekdayIndex = (day: string): number => new Date(parseDay(day)).getUTCDay()
export const isValidDay = (text: string): boolean => /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(parseDay(text)) && formatDay(parseDay(text)) === text

/** Returns "今天" for today, "明天" for tomorrow, and '' for any other day. */
export function labelTodayOrTomorrow(day: string, today: string): string {
  if (day === today)
    return '今天'
  return day === addDays(today, 1) ? '明天' : ''
}

/** Returns "今天" for today, "明天" for tomorrow, and the weekday, such as "周三", for any other day. */
export const labelTodayTomorrowOrWeekday = (day: string, today: string): string => labelTodayOrTomorrow(day, today) || WEEKDAYS[getWeekdayIndex(day)]

/** Formats a day, such as "05月01日". */
export function formatMonthDay(day: string): string {
  const [, month = '', date = ''] = day.split('-')
  return `${month}月${date}日`
}
