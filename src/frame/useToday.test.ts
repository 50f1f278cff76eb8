/*
 * Replaces the page by a mock that hands over the callback of `every`, so that the test triggers
 * the minute check itself.
 */
import { expect, it, vi } from 'vitest'
import { formatChinaDate } from '@/common/time/china'
import { serverNow, setServerTime } from '@/common/time/serverTime'
import { useToday } from './useToday'

let checkEveryMinute = () => {}
vi.mock('./page', () => ({ usePage: () => ({ onShow: () => {}, every: (_: number, check: () => void) => checkEveryMinute = check }) }))

it('changes at midnight while the page is open, in China for train tickets', () => {
  // This is 23:59:59 in China (UTC+8); two seconds later, the date there changes.
  setServerTime(Date.parse('2027-01-01T15:59:59Z'))
  const today = useToday(() => formatChinaDate(serverNow()))
  expect(today.value).toBe('2027-01-01')
  setServerTime(Date.parse('2027-01-01T16:00:01Z'))
  checkEveryMinute()
  expect(today.value).toBe('2027-01-02')
})
