import { addDays, weekday } from '@/common/time/days'

/** Days as texts: "2027-01-02" */
export interface Month {
  /** "2027-01" */
  key: string
  name: string
  /** Empty cells before the first day; weeks begin with Sunday. */
  before: number
  days: string[]
}

/** What a day can carry beside its number */
export interface DayInfo {
  dot?: boolean
  /** Only "可预约" is drawn. */
  bottomInfos?: string
}

export function monthsFrom(first: string, count: number): Month[] {
  return Array.from({ length: count }, (_, at) => {
    const [year, month] = first.split('-').map(Number)
    const key = new Date(Date.UTC(year, month - 1 + at, 1)).toISOString().slice(0, 7)
    const days: string[] = []
    for (let day = `${key}-01`; day.startsWith(key); day = addDays(day, 1))
      days.push(day)
    return { key, name: `${key.slice(0, 4)}年${Number(key.slice(5))}月`, before: weekday(days[0]), days }
  })
}

/** The same day of a later month, or that month's last day where it is shorter */
export function addMonths(day: string, months: number): string {
  const { days } = monthsFrom(day, months + 1).at(-1)!
  return days[Number(day.slice(8)) - 1] ?? days.at(-1)!
}

/**
 * Names days by the moon: "廿五", and a month's first day by its month. Browsers know such a calendar too, but set some
 * months a day late. The tables are large and come with the first calendar that opens.
 */
export async function lunarDays(): Promise<(day: string) => string> {
  const { Solar } = await import('lunar-typescript')
  return (day) => {
    const [year, month, date] = day.split('-').map(Number)
    const lunar = Solar.fromYmd(year, month, date).getLunar()
    return lunar.getDay() === 1 ? `${lunar.getMonthInChinese()}月` : lunar.getDayInChinese()
  }
}

export type CalendarMode = 'single' | 'range' | 'multiple'

/** Every day from one to the other. The same day twice is there and back in one day. */
export function daysBetween(first: string, last: string): string[] {
  const days = [first]
  while (days.at(-1)! < last)
    days.push(addDays(days.at(-1)!, 1))
  return days.length === 1 ? [first, first] : days
}

/** What is selected after a tap on a day. In a range the day is a new beginning, or the end. */
export function pickDay(selected: readonly string[], day: string, mode: CalendarMode, maxCount = Infinity): string[] {
  if (mode === 'range')
    return selected.length !== 1 || day < selected[0] ? [day] : daysBetween(selected[0], day)
  if (mode === 'single')
    return [day]
  if (selected.includes(day))
    return selected.filter(one => one !== day)
  return selected.length < maxCount ? [...selected, day].sort() : [...selected]
}

/** What is selected before anybody has tapped; nothing where a range wasn't given as one. */
export function defaultDays(mode: CalendarMode, given: string | readonly string[] | undefined, today: string): readonly string[] | undefined {
  if (!given)
    return [today]
  if (mode === 'range')
    return typeof given === 'string' ? undefined : given
  return typeof given === 'string' ? [given] : given.slice(0, 1)
}
