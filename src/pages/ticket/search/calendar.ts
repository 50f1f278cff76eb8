import { addDays, getWeekdayIndex } from '@/common/time/days'

/** A month of the calendar. Its days are strings such as "2027-01-02". */
export interface Month {
  /** The month, such as "2027-01" */
  key: string
  name: string
  /** The number of empty cells before the first day. Weeks start on Sunday. */
  emptyCells: number
  days: string[]
}

/** What the calendar displays for a day in addition to its date */
export interface DayInfo {
  dot?: boolean
  /** The text below the day. Only "可预约" is displayed; any other text is ignored. */
  bottomInfos?: string
}

export function createMonths(first: string, count: number): Month[] {
  return Array.from({ length: count }, (_, at) => {
    const [year, month] = first.split('-').map(Number)
    const key = new Date(Date.UTC(year, month - 1 + at, 1)).toISOString().slice(0, 7)
    const days: string[] = []
    for (let day = `${key}-01`; day.startsWith(key); day = addDays(day, 1))
      days.push(day)
    return { key, name: `${key.slice(0, 4)}年${Number(key.slice(5))}月`, emptyCells: getWeekdayIndex(days[0]), days }
  })
}

/** Returns the same day of a later month, or that month's last day if it is shorter. */
export function addMonths(day: string, months: number): string {
  const { days } = createMonths(day, months + 1).at(-1)!
  return days[Number(day.slice(8)) - 1] ?? days.at(-1)!
}

/**
 * Loads a function that returns the lunar date of a day, such as "廿五", or the name of the lunar month on its first day.
 * Uses a library, because the calendar built into browsers is a day late in some months. The library is large, so it is
 * loaded with the first calendar.
 */
export async function loadLunarDateFormatter(): Promise<(day: string) => string> {
  const { Solar } = await import('lunar-typescript')
  return (day) => {
    const [year, month, date] = day.split('-').map(Number)
    const lunar = Solar.fromYmd(year, month, date).getLunar()
    return lunar.getDay() === 1 ? `${lunar.getMonthInChinese()}月` : lunar.getDayInChinese()
  }
}

export type CalendarMode = 'single' | 'range' | 'multiple'

/**
 * Returns all days from the first to the last one. If both are the same, returns that day twice, for a round trip in
 * one day.
 */
export function selectDayRange(first: string, last: string): string[] {
  const days = [first]
  while (days.at(-1)! < last)
    days.push(addDays(days.at(-1)!, 1))
  return days.length === 1 ? [first, first] : days
}

/**
 * Returns the selected days after a tap on a day. For a range, the first tap selects its first day, the second tap its
 * last one. A day before the first one starts a new range.
 */
export function getSelectedDaysAfterTap(selected: readonly string[], day: string, mode: CalendarMode, maxCount = Infinity): string[] {
  if (mode === 'range')
    return selected.length !== 1 || day < selected[0] ? [day] : selectDayRange(selected[0], day)
  if (mode === 'single')
    return [day]
  if (selected.includes(day))
    return selected.filter(one => one !== day)
  return selected.length < maxCount ? [...selected, day].sort() : [...selected]
}

/**
 * Returns the days that are selected when the calendar opens. Undefined if a range is expected but only one day is
 * given.
 */
export function getInitiallySelectedDays(mode: CalendarMode, given: string | readonly string[] | undefined, today: string): readonly string[] | undefined {
  if (!given)
    return [today]
  if (mode === 'range')
    return typeof given === 'string' ? undefined : given
  return typeof given === 'string' ? [given] : given.slice(0, 1)
}
