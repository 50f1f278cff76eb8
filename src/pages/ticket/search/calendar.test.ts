import { expect, it } from 'vitest'
import { addMonths, createMonths, getSelectedDaysAfterTap, loadLunarDateFormatter } from './calendar'

it('arranges the days of months by weekday', () => {
  const [january, february] = createMonths('2027-01-20', 2)
  expect(january).toMatchObject({ name: '2027年1月', emptyCells: 5 })
  expect([january.days.length, february.days.length, february.emptyCells]).toEqual([31, 28, 1])
  expect(createMonths('2027-12-31', 2)[1].name).toBe('2028年1月')
  expect([addMonths('2027-01-31', 1), addMonths('2027-12-05', 1)]).toEqual(['2027-02-28', '2028-01-05'])
})

it('names the days of the lunar calendar', async () => {
  const name = await loadLunarDateFormatter()
  expect(['2027-02-05', '2027-02-06', '2027-02-07', '2027-02-26'].map(name)).toEqual(['廿九', '正月', '初二', '廿一'])
})

it('ends a range with the second day, unless that is before the first', () => {
  const tap = (...days: string[]) => days.reduce<string[]>((selected, day) => getSelectedDaysAfterTap(selected, day, 'range'), [])
  expect(tap('2027-01-31', '2027-02-02')).toEqual(['2027-01-31', '2027-02-01', '2027-02-02'])
  expect(tap('2027-01-03', '2027-01-01')).toEqual(['2027-01-01'])
  expect(tap('2027-01-03', '2027-01-03')).toEqual(['2027-01-03', '2027-01-03'])
  expect(tap('2027-01-03', '2027-01-04', '2027-01-09')).toEqual(['2027-01-09'])
})

it('selects at most the given number of days, and deselects a selected day', () => {
  const tap = (...days: string[]) => days.reduce<string[]>((selected, day) => getSelectedDaysAfterTap(selected, day, 'multiple', 2), [])
  expect(tap('2027-01-05', '2027-01-03', '2027-01-04')).toEqual(['2027-01-03', '2027-01-05'])
  expect(tap('2027-01-05', '2027-01-03', '2027-01-05', '2027-01-04')).toEqual(['2027-01-03', '2027-01-04'])
})
