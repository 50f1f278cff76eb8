/*
 * Checks the helpers that turn distances, sizes, durations, prices, counts, dates and grades into
 * displayed text or back into values. The table pairs each result with its expected text. Its
 * results are computed while the file loads, so a helper that throws there fails the whole file
 * instead of one row.
 */
import { expect, it } from 'vitest'
import { get_grade, gradeInfo } from './account/grades'
import { price } from './money'
import { fill_in_zero, format_file_size, formatMinutesAndSeconds, get_distance, intercept } from './number'
import { get_text_length } from './texts/shorten'
import { get_time } from './time/chineseDate'
import { convertRepeatTime, parseRepeatString } from './time/weekdays'

// 60.6 seconds are rounded to 61 before they are split, hence 01:01. Padding sets only a minimum
// width, so 100 minutes stay whole.
it.each([
  [get_distance(1.2), '2公里以内'],
  [get_distance(0.5), '500米以内'],
  [get_distance(0.0004, ''), '1米'],
  [get_distance(0, ''), '1米'],
  [get_distance(0.29, ''), '290米'],
  [format_file_size(1023), '1023B'],
  [format_file_size(1024), '1.00KB'],
  [format_file_size(1_048_576), '1.00MB'],
  [formatMinutesAndSeconds(0), '00:00'],
  [formatMinutesAndSeconds(5), '00:05'],
  [formatMinutesAndSeconds(60.6), '01:01'],
  [formatMinutesAndSeconds(6000), '100:00'],
  [fill_in_zero(7), '07'],
  [fill_in_zero(7, 3), '007'],
  [fill_in_zero(123), '123'],
  [price('1.005'), '1.01'],
  [price(19.9), '19.90'],
  [price(null), '0.00'],
  [get_text_length('呼伦贝尔市', 4), '呼伦贝尔市...'],
  [get_text_length('北京市', 4), '北京市'],
])('formats %s', (written, expected) => {
  expect(written).toBe(expected)
})

it('lists the weekdays on which a broadcast repeats', () => {
  expect(convertRepeatTime('1,2,3,4,5,6,7')).toBe('每天')
  // The order of the input is kept, so day 7, Sunday, comes first; 8 is no weekday and is dropped.
  expect(convertRepeatTime('7,1,8')).toBe('日一')
  expect(parseRepeatString('周一、周日')).toEqual(['日', '一'])
  expect(parseRepeatString('每天')).toEqual([])
})

it('reads Chinese dates as China time', () => {
  // 10:30 in China is 02:30 UTC, and months count from 0, so 4 is May.
  expect(get_time('2024年5月6日 10:30')).toBe(Date.UTC(2024, 4, 6, 2, 30))
  expect(get_time('下周')).toBeNaN()
})

it('shortens large counts without rounding up', () => {
  // 12,345 / 1000 is floored to 12, then divided by 10: 1.2.
  expect([9999, 10_000, 10_999, 12_345, 100_000, 123_456].map(intercept)).toEqual(['9999', '1万', '1万', '1.2万', '10万', '12.3万'])
  expect(intercept(undefined)).toBe('')
})

it('returns the badge of each grade, and the last one for all above', () => {
  const live = [0, 9, 10, 69, 70, 1000].map(grade => gradeInfo(grade)?.icon.match(/\d/)?.[0])
  expect(live).toEqual(['0', '1', '2', '7', '7', '7'])
  expect(get_grade(100)?.title).toBe('爱心达人')
  expect(get_grade(0)?.title).toBe('人')
  expect(get_grade(-1)).toBeUndefined()
})
