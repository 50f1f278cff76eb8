/*
 * Checks that the day from `useTodayInChina` follows the server's clock past midnight in China
 * once the page is shown again.
 */
import { expect, it, vi } from 'vitest'
import { setServerTime } from '@/common/time/serverTime'
import { useTodayInChina } from './useTodayInChina'

const listeners: (() => void)[] = []
// `every` does nothing here, so only the collected show listeners can update the day.
vi.mock('@/frame/page', () => ({ usePage: () => ({ onShow: (listener: () => void) => listeners.push(listener), every: () => {} }) }))

it('is the day in China, and changes at midnight while the page is open', () => {
  setServerTime(Date.parse('2027-01-01T15:59:59Z'))
  const today = useTodayInChina()
  expect(today.value).toBe('2027-01-01')
  setServerTime(Date.parse('2027-01-01T16:00:01Z'))
  listeners.forEach(listener => listener())
  expect(today.value).toBe('2027-01-02')
})
