import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/api/client'
import * as api from '@/api/webrtc'
import { PairCall } from './pair'

vi.mock('@/platform/storage', () => ({ getStorage() {}, setStorage() {}, removeStorage() {} }))
vi.mock('@/platform/capture', () => ({ capture: async () => [] }))
vi.mock('@/api/webrtc', () => ({ callVoice: vi.fn(async () => {}), cancelCall: vi.fn() }))

it.each([
  ['says again that it is over, while somebody else is called', 3, 2],
  ['never takes back the next call of the same two', 2, 1],
])('%s', async (_, next, times) => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const cancel = vi.mocked(api.cancelCall).mockReset()
  cancel.mockRejectedValueOnce(new ApiError('', 0)).mockResolvedValue(undefined)
  const call = new PairCall('voice', true, 1, 2)
  await call.place()
  call.leave()
  await vi.advanceTimersByTimeAsync(100)
  const other = new PairCall('voice', true, 1, next)
  await vi.advanceTimersByTimeAsync(5000)
  expect(cancel.mock.calls.map(([id]) => id)).toEqual(Array.from({ length: times }, () => 2))
  other.leave()
  vi.useRealTimers()
})
