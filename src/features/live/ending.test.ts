/*
 * Checks a failed ending on a mocked `leaveImRoom`: it isn't repeated once `beginAnother` has
 * aborted its signal, and is repeated once otherwise.
 */
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/api/client'
import { leaveImRoom } from '@/api/live'
import { beginAnother, endBroadcast } from './ending'

vi.mock('@/api/live', () => ({ leaveImRoom: vi.fn() }))

it('asks again when the answer to an ending got lost, but never into the next broadcast', async () => {
  const leave = vi.mocked(leaveImRoom)
  const hangs = (_?: string, signal?: AbortSignal) => new Promise<never>((_, reject) => signal!.addEventListener('abort', () => reject(new ApiError('', 0))))
  leave.mockImplementationOnce(hangs)
  // Takes the signal and calls the mock synchronously, so the `beginAnother` that follows aborts
  // this very request.
  const late = endBroadcast('first').catch(() => 'called off')
  beginAnother()
  expect([await late, leave.mock.calls.length]).toEqual(['called off', 1])

  const figures = { likeNum: 3 }
  // The first call fails and the repeat gets the figures.
  leave.mockRejectedValueOnce(new ApiError('', 0)).mockResolvedValueOnce({ data: figures } as never)
  expect(await endBroadcast('second')).toBe(figures)
  expect(leave.mock.calls.map(([roomCode]) => roomCode)).toEqual(['first', 'second', 'second'])
})
