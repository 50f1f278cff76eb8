import { formatChinaDate } from '@/common/time/china'
import { addDays, formatMonthDay, labelTodayOrTomorrow, labelTodayTomorrowOrWeekday } from '@/common/time/days'
import { serverNow } from '@/common/time/serverTime'
import { DAY_MS, parseTimeOrNow, twoDigits } from '@/common/time/time'
import { useToday } from '@/frame/useToday'
import { SALE_DAYS } from '@/wire/trainTicketRules'

/** Formats dates and times for travellers. "Today" is the day in China, by the server's clock. */

export const today = (): string => formatChinaDate(serverNow())
/** The current day in China, kept up to date while the page stays open */
export const useTodayInChina = () => useToday(today)
export const lastSaleDayFrom = (day: string): string => addDays(day, SALE_DAYS - 1)

/** Returns the date of a time: "2027-01-02" for "2027-01-02 05:30:00". */
export const datePart = (time: string): string => time.slice(0, 10)
export const timePart = (time: string): string => time.slice(11, 16)

/** Returns "今天" (today), "明天" (tomorrow), or the weekday. */
export const dayLabelOf = (day: string): string => labelTodayTomorrowOrWeekday(day, today())
/** Returns "今天" (today), "明天" (tomorrow), or an empty text. */
export const todayOrTomorrowLabel = (day: string): string => labelTodayOrTomorrow(day, today())
/** Formats a day with its label, for example "01月02日 明天". */
export const formatDayTitle = (day: string): string => `${formatMonthDay(day)} ${dayLabelOf(day)}`

/** Formats how long a train takes: "05:30" becomes "05时30分", and "00:45" becomes "45分". */
export function formatRunTime(runTime: string): string {
  const [hours = '', minutes = ''] = runTime.split(':')
  return Number(hours) ? `${hours}时${minutes}分` : `${minutes}分`
}

/** Formats the time from departure to arrival, for example "1天5分". */
export function formatDurationBetween(from: string, to: string): string {
  const minutes = Math.max(0, Math.floor((parseTimeOrNow(to) - parseTimeOrNow(from)) / 60_000)) || 0
  const parts = [[Math.floor(minutes / (DAY_MS / 60_000)), '天'], [Math.floor(minutes / 60) % 24, '时'], [minutes % 60, '分']] as const
  return parts.filter(([value]) => value).map(([value, unit]) => `${value}${unit}`).join('')
}

/** Formats the time that is left to pay, for example "09分58秒". */
export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${twoDigits(Math.floor(seconds / 60) % 60)}分${twoDigits(seconds % 60)}秒`
}

export function formatTicketsLeft(left: number): string {
  if (left <= 0)
    return '无'
  return left > 20 ? '有票' : `${left}张`
}
