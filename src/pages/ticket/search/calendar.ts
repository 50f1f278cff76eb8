import { addDays, weekdayOf } from '@/common/time/days'

/** Calendar days are strings such as "2027-01-02". */
export interface Month {
  /** For example "2027-01" */
  key: string
  name: string
  /** The number of empty cells before the first day. Weeks start on Sunday. */
  emptyCells: number
  days: string[]
}

/** Extra marks of a day */
export interface DayInfo {
  dot?: boolean
  /** Only the text "可预约" is displayed. */
  bottomInfos?: string
}

export function createMonths(first: string, count: number): Month[] {
  return Array.from({ length: count }, (_, at) => {
    const [year, month] = first.split('-').map(Number)
    const key = new Date(Date.UTC(year, month - 1 + at, 1)).toISOString().slice(0, 7)
    const days: string[] = []
    for (let day = `${key}-01`; day.startsWith(key); day = addDays(day, 1))
      days.push(day)
    return { key, name: `${key.slice(0, 4)}年${Number(key.slice(5))}月`, emptyCells: weekdayOf(days[0]), days }
  })
}

/** The same day of a later month, or that month's last day where it is shorter */
export function addMonths(day: string, months: number): string {
  const { days } = createMonths(day, months + 1).at(-1)!
  return days[Number(day.slice(8)) - 1] ?? days.at(-1)!
}

/**
 * Loads a function that returns the lunar date of a day, such as "廿五"; on the first day of a lunar month, the month.
 * The calendar built into browsers is a day late in some months. The library is large, so it is loaded with the first
 * calendar.
 */
export async function loadLunarCalendar(): Promise<(day: string) => string> {
  const { Solar } = await import('lunar-typescript')
  return (day) => {
    const [year, month, date] = day.split('-').map(Number)
    const lunar = Solar.fromYmd(year, month, date).getLunar()
    return lunar.getDay() === 1 ? `${lunar.getMonthInChinese()}月` : lunar.getDayInChinese()
  }
}

export type CalendarMode = 'single' | 'range' | 'multiple'

/** Returns all days of a range. The same day twice stands for a round trip in one day. */
export function listDays(first: string, last: string): string[] {
  const days = [first]
  while (days.at(-1)! < last)
    days.push(addDays(days.at(-1)!, 1))
  return days.length === 1 ? [first, first] : days
}

/** Returns the selected days after a tap. In a range, a day starts a new range or ends the current one. */
export function selectDay(selected: readonly string[], day: string, mode: CalendarMode, maxCount = Infinity): string[] {
  if (mode === 'range')
    return selected.length !== 1 || day < selected[0] ? [day] : listDays(selected[0], day)
  if (mode === 'single')
    return [day]
  if (selected.includes(day))
    return selected.filter(one => one !== day)
  return selected.length < maxCount ? [...selected, day].sort() : [...selected]
}

/** Returns the initially selected days; undefined if a range is expected but only one day is given. */
export function initialDays(mode: CalendarMode, given: string | readonly string[] | undefined, today: string): readonly string[] | undefined {
  if (!given)
    return [today]
  if (mode === 'range')
    return typeof given === 'string' ? undefined : given
  return typeof given === 'string' ? [given] : given.slice(0, 1)
}
