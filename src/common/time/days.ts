import { DAY_MS } from './time'

/** Reckons with days of the calendar as texts: "2027-01-02" */
const WEEKDAYS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

const write = (time: number) => new Date(time).toISOString().slice(0, 10)
const read = (day: string) => Date.parse(`${day}T00:00:00Z`)

export const addDays = (day: string, days: number): string => write(read(day) + days * DAY_MS)
export const weekday = (day: string): number => new Date(read(day)).getUTCDay()
export const isDay = (text: string): boolean => /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(read(text)) && write(read(text)) === text

/** "今天", "明天", or nothing */
export function nearDay(day: string, today: string): string {
  if (day === today)
    return '今天'
  return day === addDays(today, 1) ? '明天' : ''
}

export const dayLabel = (day: string, today: string): string => nearDay(day, today) || WEEKDAYS[weekday(day)]

/** "05月01日" */
export function monthDay(day: string): string {
  const [, month = '', date = ''] = day.split('-')
  return `${month}月${date}日`
}
