import { serverNow } from './serverTime'

export type TimeValue = number | string | null | undefined

const MINUTE_S = 60
const HOUR_S = 3600
const DAY_S = 86_400
export const DAY_MS = 24 * 3600_000
const WEEKDAYS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

/**
 * Parses a time to milliseconds; returns the server's current time if it is missing. Numbers with ten digits are
 * seconds, and dates without a time zone are China time.
 */
export function parseTimeOrNow(value: TimeValue): number {
  if (value === undefined || value === null || value === '')
    return serverNow()
  const text = String(value).trim()
  if (/^-?\d+(?:\.\d+)?$/.test(text)) {
    const time = Math.trunc(Number(text))
    return /^\d{10}$/.test(String(time)) ? time * 1000 : time
  }
  const [, date, time = '00:00:00', zone = '+08:00'] = /^(\d{4}[-/]\d{1,2}[-/]\d{1,2})(?:[T ]([\d:.]+))?(Z|[+-]\d{2}:?\d{2})?$/i.exec(text) ?? []
  if (!date)
    return Date.parse(text)
  const day = date.split(/[-/]/).map(part => part.padStart(2, '0')).join('-')
  return Date.parse(`${day}T${time.length === 5 ? `${time}:00` : time}${zone.replace(/(\d{2})(\d{2})$/, '$1:$2')}`)
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** Returns the midnight at which the day of `time` began, in the time zone of this device. */
export const startOfLocalDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0)

/** Formats a time by a pattern: y year, m month, d day, h hour, M minute, s second. Returns '' for an invalid time. */
export function formatDate(time?: TimeValue, pattern = 'yyyy-mm-dd'): string {
  const date = new Date(parseTimeOrNow(time))
  if (Number.isNaN(date.getTime()))
    return ''
  const year = String(date.getFullYear())
  return pattern
    .replace(/y+/, run => run.length === 2 ? year.slice(-2) : year)
    .replace(/m+/, twoDigits(date.getMonth() + 1))
    .replace(/d+/, twoDigits(date.getDate()))
    .replace(/h+/, twoDigits(date.getHours()))
    .replace(/M+/, twoDigits(date.getMinutes()))
    .replace(/s+/, twoDigits(date.getSeconds()))
}

function partOfDay(hour: number): string {
  if (hour <= 10)
    return '早上'
  if (hour <= 14)
    return '中午'
  return hour <= 18 ? '下午' : '晚上'
}

function formatLongAgo(time: number): string {
  const days = Math.floor((serverNow() - time) / DAY_MS)
  return days < 365 ? `${Math.max(1, Math.floor(days / 30))}个月前` : `${Math.floor(days / 365)}年前`
}

/**
 * Formats a time for lists and chats, shorter the more recent it is. Dates in other years use the pattern; if it is
 * false, they become a text such as "3个月前".
 */
export function timeFrom(value?: TimeValue, pattern: string | false = 'yyyy-mm-dd'): string {
  const time = parseTimeOrNow(value)
  const date = new Date(time)
  const now = new Date(serverNow())
  const today = startOfLocalDay(now.getTime())
  const yesterday = today - DAY_MS
  const clock = formatDate(time, 'hh:MM')
  // Exactly midnight still counts as the day before: the beginning of today is shown as "昨天  00:00".
  if (time > today && time <= today + DAY_MS)
    return `${partOfDay(date.getHours())} ${clock}`
  if (time > yesterday && time <= today)
    return `昨天  ${clock}`

  const monday = today - ((now.getDay() || 7) - 1) * DAY_MS
  if (time >= monday && time <= yesterday)
    return `${WEEKDAYS[date.getDay()]} ${clock}`
  const newYear = new Date(now.getFullYear(), 0, 1).getTime()
  if (time >= newYear && time < monday)
    return formatDate(time, 'mm月dd日 hh:MM')
  return pattern === false ? formatLongAgo(time) : formatDate(time, pattern)
}

/** Formats how long ago something was, such as "5分钟前"; from one day on, formats the date by the pattern. */
export function newTimeFrom(value?: TimeValue, pattern = 'yyyy年mm月dd hh:MM'): string {
  const time = parseTimeOrNow(value)
  const seconds = Math.trunc((serverNow() - time) / 1000)
  if (seconds < 5 * MINUTE_S)
    return '刚刚'
  if (seconds < HOUR_S)
    return `${Math.floor(seconds / MINUTE_S)}分钟前`
  if (seconds < DAY_S)
    return `${Math.floor(seconds / HOUR_S)}小时前`
  return formatDate(time, pattern)
}
