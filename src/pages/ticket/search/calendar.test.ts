import { expect, it } from 'vitest'
import { addMonths, lunarDays, monthsFrom, pickDay } from './calendar'

it('lays out months under their weekdays', () => {
  const [january, february] = monthsFrom('2027-01-20', 2)
  expect(january).toMatchObject({ name: '2027年1月', before: 5 })
  expect([january.days.length, february.days.length, february.before]).toEqual([31, 28, 1])
  expect(monthsFrom('2027-12-31', 2)[1].name).toBe('2028年1月')
  expect([addMonths('2027-01-31', 1), addMonths('2027-12-05', 1)]).toEqual(['2027-02-28', '2028-01-05'])
})

it('names days by the moon', async () => {
  const name = await lunarDays()
  expect(['2027-02-05', '2027-02-06', '2027-02-07', '2027-02-26'].map(name)).toEqual(['廿九', '正月', '初二', '廿一'])
})

it('takes the second day of a range for its end, unless it lies before the first', () => {
  const tap = (...days: string[]) => days.reduce<string[]>((selected, day) => pickDay(selected, day, 'range'), [])
  expect(tap('2027-01-31', '2027-02-02')).toEqual(['2027-01-31', '2027-02-01', '2027-02-02'])
  expect(tap('2027-01-03', '2027-01-01')).toEqual(['2027-01-01'])
  expect(tap('2027-01-03', '2027-01-03')).toEqual(['2027-01-03', '2027-01-03'])
  expect(tap('2027-01-03', '2027-01-04', '2027-01-09')).toEqual(['2027-01-09'])
})

it('ticks as many days as may be ticked, and takes a tick away', () => {
  const tap = (...days: string[]) => days.reduce<string[]>((selected, day) => pickDay(selected, day, 'multiple', 2), [])
  expect(tap('2027-01-05', '2027-01-03', '2027-01-04')).toEqual(['2027-01-03', '2027-01-05'])
  expect(tap('2027-01-05', '2027-01-03', '2027-01-05', '2027-01-04')).toEqual(['2027-01-03', '2027-01-04'])
})
