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

/** A tap on a day of a range: a new beginning, or the end. The same day twice is there and back in one day. */
export function pickRange(selected: readonly string[], day: string): string[] {
  const [start] = selected
  if (selected.length !== 1 || day < start)
    return [day]
  const days = [start]
  while (days.at(-1)! < day)
    days.push(addDays(days.at(-1)!, 1))
  return days.length === 1 ? [day, day] : days
}
