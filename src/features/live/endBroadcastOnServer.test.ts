/*
 * Runs two endings in a row against a mocked `leaveImRoom`. The mock keeps its calls throughout,
 * so the final list also includes the request of the first ending.
 */
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/api/client'
import { leaveImRoom } from '@/api/live'
import { cancelPendingEndRequests, endBroadcastOnServer } from './endBroadcastOnServer'

vi.mock('@/api/live', () => ({ leaveImRoom: vi.fn() }))

it('retries ending a broadcast when the response got lost, unless the next broadcast has started', async () => {
  const leave = vi.mocked(leaveImRoom)
  // Rejects only on abort, with the same status 0 as the lost response below, so only the aborted
  // signal can prevent a retry.
  const hangs = (_?: string, signal?: AbortSignal) => new Promise<never>((_, reject) => signal!.addEventListener('abort', () => reject(new ApiError('', 0))))
  leave.mockImplementationOnce(hangs)
  const late = endBroadcastOnServer('first').catch(() => 'called off')
  cancelPendingEndRequests()
  expect([await late, leave.mock.calls.length]).toEqual(['called off', 1])

  const figures = { likeNum: 3 }
  leave.mockRejectedValueOnce(new ApiError('', 0)).mockResolvedValueOnce({ data: figures } as never)
  expect(await endBroadcastOnServer('second')).toBe(figures)
  expect(leave.mock.calls.map(([roomCode]) => roomCode)).toEqual(['first', 'second', 'second'])
})
