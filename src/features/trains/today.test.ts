/*
 * Checks that the day from `useToday` rolls over at midnight in China when the page's show
 * listeners run.
 */
import { expect, it, vi } from 'vitest'
import { heardServerTime } from '@/common/time/serverTime'
import { useToday } from './today'

const listeners: (() => void)[] = []
vi.mock('@/frame/page', () => ({ usePage: () => ({ onShow: (listener: () => void) => listeners.push(listener), every: () => {} }) }))

it('is the day in China, also on a page that has stood over midnight', () => {
  // China is at UTC+8, so this is 23:59:59 there, one second before midnight.
  heardServerTime(Date.parse('2027-01-01T15:59:59Z'))
  const today = useToday()
  expect(today.value).toBe('2027-01-01')
  heardServerTime(Date.parse('2027-01-01T16:00:01Z'))
  listeners.forEach(listener => listener())
  expect(today.value).toBe('2027-01-02')
})
