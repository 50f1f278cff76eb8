/*
 * Checks which start times a repeated broadcast yields and which comes next, comparing them as
 * China clock text so that the device's time zone doesn't matter.
 */
import { expect, it } from 'vitest'
import { calculateBroadcastStarts, findNextBroadcastStart } from './broadcastStarts'

const asked = (openRoomTime: string, expirationTime: string, repeatTime: string) => ({ openRoomTime: `${openRoomTime}+08:00`, expirationTime: `${expirationTime}+08:00`, repeatTime })
/**
 * Adding eight hours before formatting in UTC gives China's clock; the slice keeps month, day,
 * hour and minute.
 */
const days = (times: number[]) => times.map(time => new Date(time + 8 * 3600_000).toISOString().slice(5, 16))

it.each([
  // Mondays and Wednesdays, starting on a Monday
  [asked('2024-05-06 20:00:00', '2024-05-19 10:00:00', '1,3'), ['05-06T20:00', '05-08T20:00', '05-13T20:00', '05-15T20:00']],
  // The last day counts even if the broadcast begins after the end time.
  [asked('2024-05-08 20:00:00', '2024-05-15 10:00:00', '3'), ['05-08T20:00', '05-15T20:00']],
  [asked('2024-05-08 20:00:00', '2024-05-01 00:00:00', '3'), []],
  [asked('2024-05-08 20:00:00', '2024-05-15 00:00:00', '0'), ['05-08T20:00']],
])('finds the start times of %o', (foreshow, expected) => {
  expect(days(calculateBroadcastStarts(foreshow))).toEqual(expected)
})

it('finds the next start after the first date', () => {
  const weekly = asked('2024-05-08 00:30:00', '2024-05-29 00:00:00', '3')
  // `now` equals the first start and the comparison is strict, so the result is the start a week
  // later.
  expect(days([findNextBroadcastStart(weekly, Date.parse('2024-05-08T00:30:00+08:00'))!])).toEqual(['05-15T00:30'])
  expect(findNextBroadcastStart(weekly, Date.parse('2024-05-29T00:30:00+08:00'))).toBeUndefined()
})

it('ends with invalid times and those in the far future', () => {
  // With all weekdays selected, the cap of 366 days ends the loop long before the end time does.
  expect(calculateBroadcastStarts(asked('2024-05-08 20:00:00', '9999-12-31 00:00:00', '1,2,3,4,5,6,7'))).toHaveLength(366)
  expect(calculateBroadcastStarts({ openRoomTime: '2024-05-08 20:00:00', expirationTime: 'soon', repeatTime: '3' })).toEqual([])
})
