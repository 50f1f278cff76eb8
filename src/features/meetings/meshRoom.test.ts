import type { RoomListener } from './room'
import { beforeEach, expect, it, vi } from 'vitest'
import { SEAT_TAKEN } from '@/wire/meetingRoom'
import { enterMesh } from './meshRoom'

const lines: Line[] = []
class Line {
  onmessage = (_event: { data: string }) => {}
  onclose = (_event: { code: number }) => {}
  constructor() {
    lines.push(this)
  }

  close() {}
}

const listener = { joined: vi.fn(), left: vi.fn(), news: vi.fn(), metadata: vi.fn(), reconnecting: vi.fn(), lost: vi.fn(), taken: vi.fn() } satisfies RoomListener
const enter = () => enterMesh({ token: '', me: 1, own: {} as any }, listener)

beforeEach(() => {
  vi.stubGlobal('WebSocket', Line)
  vi.clearAllMocks()
})

it('loses no room that it never was in: whoever tries to come back tries once at a time', async () => {
  const entered = enter()
  lines.at(-1)!.onclose({ code: 1006 })
  await expect(entered).rejects.toThrow()
  expect(listener.lost).not.toHaveBeenCalled()
})

it.each([[1006, 'lost'], [SEAT_TAKEN, 'taken']] as const)('tells a line that closes with %s as %s', async (code, what) => {
  const entered = enter()
  lines.at(-1)!.onmessage({ data: '{"hear":"entered","people":[]}' })
  await entered
  lines.at(-1)!.onclose({ code })
  expect([listener.lost.mock.calls.length, listener.taken.mock.calls.length]).toEqual(what === 'lost' ? [1, 0] : [0, 1])
})
