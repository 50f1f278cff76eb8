/*
 * Plays the server's part for `joinMeetingPeerToPeer` by calling the handlers that it sets on a
 * fake socket. How a closed connection is reported depends on whether 'entered' was heard before:
 * without it the promise rejects, after it a listener method is called.
 */
import type { MeetingRoomListener } from './meetingRoom'
import { beforeEach, expect, it, vi } from 'vitest'
import { JOINED_ELSEWHERE } from '@/wire/meetingMessages'
import { joinMeetingPeerToPeer } from './meshRoom'

const lines: Line[] = []
/**
 * Records each instance, so that `lines.at(-1)` is the socket of the latest `enter()`. A test that
 * fires `onopen` would also need a `send` method here.
 */
class Line {
  onmessage = (_event: { data: string }) => {}
  onclose = (_event: { code: number }) => {}
  constructor() {
    lines.push(this)
  }

  close() {}
}

const listener = { joined: vi.fn(), left: vi.fn(), event: vi.fn(), metadata: vi.fn(), reconnecting: vi.fn(), lost: vi.fn(), joinedElsewhere: vi.fn(), removed: vi.fn() } satisfies MeetingRoomListener
const enter = () => joinMeetingPeerToPeer({ token: '', me: 1, own: {} as any }, listener)

beforeEach(() => {
  vi.stubGlobal('WebSocket', Line)
  vi.clearAllMocks()
})

it('doesn\'t report the loss of a room that it never entered, so that only one attempt to rejoin runs at a time', async () => {
  const entered = enter()
  lines.at(-1)!.onclose({ code: 1006 })
  await expect(entered).rejects.toThrow()
  expect(listener.lost).not.toHaveBeenCalled()
})

it.each([[1006, 'lost'], [JOINED_ELSEWHERE, 'joinedElsewhere']] as const)('reports a connection closed with %s as \'%s\'', async (code, what) => {
  const entered = enter()
  // With nobody in `people` no `Peer` is created, which is why the empty `own` suffices.
  lines.at(-1)!.onmessage({ data: '{"hear":"entered","people":[]}' })
  await entered
  lines.at(-1)!.onclose({ code })
  expect([listener.lost.mock.calls.length, listener.joinedElsewhere.mock.calls.length]).toEqual(what === 'lost' ? [1, 0] : [0, 1])
})
