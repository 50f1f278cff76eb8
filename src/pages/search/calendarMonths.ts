import { twoDigits } from '@/common/time/time'

/** A day in the calendar of a month. Cells outside the month are undefined. */
export interface CalendarDay {
  /** The date, such as "2024-05-01" */
  date: string
  day: number
}

export interface CalendarMonth {
  /** The month, such as "2024-05" */
  key: string
  name: string
  weeks: (CalendarDay | undefined)[][]
}

const DAYS_PER_WEEK = 7

/** Creates the calendar of a month. Weeks begin on Monday. */
function createMonth(key: string): CalendarMonth {
  const [year, month] = key.split('-').map(Number)
  const emptyCells = (new Date(year, month - 1, 1).getDay() + 6) % DAYS_PER_WEEK
  const length = new Date(year, month, 0).getDate()
  const cells = Array.from({ length: Math.ceil((emptyCells + length) / DAYS_PER_WEEK) * DAYS_PER_WEEK }, (_, index): CalendarDay | undefined => {
    const day = index - emptyCells + 1
    return day >= 1 && day <= length ? { date: `${key}-${twoDigits(day)}`, day } : undefined
  })
  return {
    key,
    name: `${year}年${twoDigits(month)}月`,
    weeks: Array.from({ length: cells.length / DAYS_PER_WEEK }, (_, week) => cells.slice(week * DAYS_PER_WEEK, (week + 1) * DAYS_PER_WEEK)),
  }
}

/** Returns a calendar for each month in which at least one of these days lies, oldest month first. */
export function createMonthsContaining(days: readonly string[]): CalendarMonth[] {
  return [...new Set(days.map(day => day.slice(0, 7)))].sort().map(createMonth)
}
