import { twoDigits } from '@/common/time/time'

/** A day of a month's sheet; none where the week belongs to another month */
export interface Day {
  /** "2024-05-01" */
  date: string
  day: number
}

export interface Month {
  /** "2024-05" */
  key: string
  name: string
  weeks: (Day | undefined)[][]
}

const WEEK = 7

/** The sheet of a month; its weeks begin with Monday. */
function sheet(key: string): Month {
  const [year, month] = key.split('-').map(Number)
  const before = (new Date(year, month - 1, 1).getDay() + 6) % WEEK
  const length = new Date(year, month, 0).getDate()
  const cells = Array.from({ length: Math.ceil((before + length) / WEEK) * WEEK }, (_, index): Day | undefined => {
    const day = index - before + 1
    return day >= 1 && day <= length ? { date: `${key}-${twoDigits(day)}`, day } : undefined
  })
  return {
    key,
    name: `${year}年${twoDigits(month)}月`,
    weeks: Array.from({ length: cells.length / WEEK }, (_, week) => cells.slice(week * WEEK, (week + 1) * WEEK)),
  }
}

/** The months to which these days belong, oldest first */
export function monthsOf(days: readonly string[]): Month[] {
  return [...new Set(days.map(day => day.slice(0, 7)))].sort().map(sheet)
}
