/*
 * Checks how times are parsed and turned into text. The clock is faked for each test, and no test
 * sets a server time, so `serverNow` falls back to `Date.now()` and follows `vi.setSystemTime`.
 * Texts for lists depend on the device's time zone, whereas dates without a zone are parsed as
 * China time.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { formatDate, newTimeFrom, parseTimeOrNow, timeFrom } from './time'

/**
 * A date and time without a zone is read in the device's zone, matching the local hours and
 * midnights that `timeFrom` uses.
 */
const local = (text: string) => new Date(text).getTime()

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

describe('formatting a time for lists', () => {
  const THURSDAY = '2024-03-07T22:00:00'
  const TUESDAY_AT_NEW_YEAR = '2024-01-02T12:00:00'
  const MONDAY = '2024-03-04T09:00:00'

  // Weeks begin on Monday: seen from Thursday, 7 March, Monday the 4th is shown by its weekday,
  // but Sunday the 3rd by its date.
  it.each([
    [THURSDAY, '2024-03-07T09:05:00', '早上 09:05'],
    [THURSDAY, '2024-03-07T12:30:00', '中午 12:30'],
    [THURSDAY, '2024-03-07T16:00:00', '下午 16:00'],
    [THURSDAY, '2024-03-07T21:10:00', '晚上 21:10'],
    [THURSDAY, '2024-03-07T00:00:00', '昨天  00:00'],
    [THURSDAY, '2024-03-06T23:59:00', '昨天  23:59'],
    [THURSDAY, '2024-03-04T08:00:00', '周一 08:00'],
    [THURSDAY, '2024-03-03T20:15:00', '03月03日 20:15'],
    [THURSDAY, '2023-12-31T20:15:00', '2023/12/31'],
    [THURSDAY, '2024-03-09T08:00:00', '2024/03/09'],
    [TUESDAY_AT_NEW_YEAR, '2023-12-31T08:00:00', '2023/12/31'],
    [MONDAY, '2024-03-03T08:00:00', '昨天  08:00'],
    [MONDAY, '2024-03-02T08:00:00', '03月02日 08:00'],
  ])('on %s shows %s as %s', (now, moment, text) => {
    vi.setSystemTime(local(now))
    expect(timeFrom(local(moment), 'yyyy/mm/dd')).toBe(text)
    expect(timeFrom(String(local(moment) / 1000), 'yyyy/mm/dd')).toBe(text)
  })
})

it('formats how long ago something was, for up to a day', () => {
  vi.setSystemTime(local('2024-03-07T22:00:00'))
  const ago = (seconds: number) => newTimeFrom(Date.now() - seconds * 1000)
  // A time 60 seconds ahead gives a negative difference, which also falls below the limit of five
  // minutes.
  expect([-60, 299, 300, 3599, 3600, 86_399, 86_400].map(ago)).toEqual([
    '刚刚',
    '刚刚',
    '5分钟前',
    '59分钟前',
    '1小时前',
    '23小时前',
    '2024年03月06 22:00',
  ])
})

it('parses all formats in which times arrive', () => {
  // Months count from 0, so this is 7 March, 04:00 UTC, which is 12:00 in China.
  const noon = Date.UTC(2024, 2, 7, 4)
  for (const moment of [noon, noon / 1000, String(noon), '2024-03-07 12:00:00', '2024-3-7 12:00', '2024/03/07 12:00:00', '2024-03-07T12:00:00', '2024-03-07T04:00:00Z', '2024-03-07T12:00:00.000+0800'])
    expect(parseTimeOrNow(moment), String(moment)).toBe(noon)
})

it('replaces only the first occurrence of each letter in a pattern', () => {
  const moment = local('2024-03-07T08:05:09')
  expect(formatDate(moment, 'yy-m-d')).toBe('24-03-07')
  expect(formatDate(moment, 'dd/mm/yyyy hh:MM:ss')).toBe('07/03/2024 08:05:09')
})
