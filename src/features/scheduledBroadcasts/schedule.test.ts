/*
 * Checks that a schedule in the device's time zone survives the conversion to China's time and
 * back. Each case sets the zone and a fixed clock, serializes a local schedule, and feeds the
 * result to the functions that parse, list and format it.
 */
import type { ImRoomForeshow } from '@/wire/liveHall'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { calculateBroadcastStarts } from '@/common/time/broadcastStarts'
import { formatDate } from '@/common/time/time'
import { createScheduledBroadcastShareCard, formatSchedule, formatScheduleOfCard, parseSchedule, serializeSchedule } from './schedule'

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2027-01-01T00:00:00Z'), toFake: ['Date', 'performance'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

// Los Angeles is 16 hours behind China in January: Monday 20:30 there is Tuesday 12:30 in China,
// so days 1,3 become 2,4, but 01:00 stays on Monday. Auckland's 02:00 falls on the day before, so
// 1 wraps to 7.
it.each([
  ['Asia/Shanghai', '20:30', '2027-01-04 20:30:00', '2027-01-18 00:00:00', '1,3'],
  ['America/Los_Angeles', '20:30', '2027-01-05 12:30:00', '2027-01-19 00:00:00', '2,4'],
  ['America/Los_Angeles', '01:00', '2027-01-04 17:00:00', '2027-01-18 00:00:00', '1,3'],
  ['Asia/Kolkata', '21:45', '2027-01-05 00:15:00', '2027-01-19 00:00:00', '2,4'],
  ['Pacific/Auckland', '02:00', '2027-01-03 21:00:00', '2027-01-17 00:00:00', '2,7'],
])('a broadcast in %s takes place every Monday and Wednesday at %s there', (zone, clock, openRoomTime, expirationTime, repeatTime) => {
  // Must precede the dates below, which have no offset and are read as local time.
  vi.stubEnv('TZ', zone)
  const schedule = { start: new Date(`2027-01-04T${clock}`).getTime(), lastDay: new Date('2027-01-18T00:00').getTime(), days: [1, 3] }
  const sent = serializeSchedule(schedule)
  expect(sent).toEqual({ openRoomTime, expirationTime, repeatTime })
  expect(calculateBroadcastStarts(sent).map(start => formatDate(start, 'mm-dd hh:MM'))).toEqual(['01-04', '01-06', '01-11', '01-13', '01-18'].map(day => `${day} ${clock}`))
  expect(parseSchedule(sent)).toEqual(schedule)
  expect(formatSchedule(sent)).toBe(`每周 一三${clock}`)
  expect(formatScheduleOfCard(createScheduledBroadcastShareCard(sent as ImRoomForeshow))).toBe(`每周 一三${clock}`)
})

it('shows the time of the next broadcast, which moves when summer time begins outside China', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const weekly = serializeSchedule({ start: new Date('2027-01-03T23:30').getTime(), lastDay: new Date('2027-05-30T00:00').getTime(), days: [7] })
  expect(formatSchedule(weekly)).toBe('每周 日23:30')
  // The start stays at Monday 15:30 in China, which is now 00:30 on Monday in Los Angeles instead
  // of 23:30 on Sunday.
  vi.setSystemTime(Date.parse('2027-04-01T00:00:00Z'))
  expect(formatSchedule(weekly)).toBe('每周 一00:30')
})
