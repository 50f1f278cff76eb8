import type { RoomListener } from './room'
import { beforeEach, expect, it, vi } from 'vitest'
import { SEAT_TAKEN } from '@/wire/meetingRoom'
import { enterMesh } from './meshRoom'

let line: Pick<WebSocket, 'onmessage' | 'onclose'>
class Line {
  static OPEN = 1
  onmessage = null
  onclose = null
  constructor() {
    line = this
  }

  send() {}
  close() {}
}

const listener = { joined: vi.fn(), left: vi.fn(), news: vi.fn(), metadata: vi.fn(), lost: vi.fn(), taken: vi.fn() } satisfies RoomListener
const enter = () => enterMesh({ token: '', me: 1, own: {} as any }, listener)
const close = (code: number) => line.onclose!.call(line as WebSocket, { code } as CloseEvent)

beforeEach(() => {
  vi.stubGlobal('WebSocket', Line)
  vi.clearAllMocks()
})

it('loses no room that it never was in: whoever tries to come back tries once at a time', async () => {
  const entered = enter()
  close(1006)
  await expect(entered).rejects.toThrow()
  expect(listener.lost).not.toHaveBeenCalled()
})

it.each([[1006, 'lost'], [SEAT_TAKEN, 'taken']] as const)('tells a line that closes with %s as %s', async (code, what) => {
  const entered = enter()
  line.onmessage!.call(line as WebSocket, { data: '{"hear":"entered","people":[]}' } as MessageEvent)
  await entered
  close(code)
  expect([listener.lost.mock.calls.length, listener.taken.mock.calls.length]).toEqual(what === 'lost' ? [1, 0] : [0, 1])
})
