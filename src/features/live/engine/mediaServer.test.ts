/*
 * Takes user 2 from listening to a seat and back, against a fake media server where users 1 and 5
 * are present. The steps build on each other: `connections` keeps closed sessions too, so indexes
 * and ticket numbers depend on the seat changes before.
 */
import type { OwnMedia } from '@/features/media/ownMedia'
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { fakeMediaServer, FakeTrack } from '@/features/media/testing'

const REPLACED = 2
const { connections } = await fakeMediaServer({ metadata: '', people: [{ identity: '1' }, { identity: '5' }] })
/**
 * Imported after the fake is set up, because a static import would be hoisted above it.
 */
const { openMediaServerConnection } = await import('./mediaServer')

it('publishes to the media server only from a seat, with a matching ticket, and shows only people on seats', async () => {
  const own = shallowReactive({ sound: new FakeTrack('audio'), isMicrophoneOn: true, isSilenced: false }) as unknown as OwnMedia
  const renewTicket = vi.fn(async () => {
    // The server ends a user's session when the same user starts another one.
    setTimeout(() => connections.at(-2)!.end(REPLACED))
    return `ticket ${renewTicket.mock.calls.length}`
  })
  const media = openMediaServerConnection({ roomId: 1, me: 2, own, hasPicture: false, ticket: 'to listen', renewTicket, signal() {} })
  // The first list renews no ticket. User 5 is connected but has no seat, so only 1 is shown.
  media.setSeated([1])
  await vi.waitFor(() => expect([...media.participants.keys()]).toEqual([1]))
  expect(connections[0]).toMatchObject({ token: 'to listen', received: {} })

  media.setSeated([1, 2])
  await vi.waitFor(() => expect(connections[1]?.received).toEqual({ microphone: true }))
  expect(connections.map(({ isOpen }) => isOpen)).toEqual([false, true])

  // User 2 loses the seat, so `ticket 2` is fetched and the third connection publishes nothing.
  media.setSeated([1, 5])
  await vi.waitFor(() => expect([...media.participants.keys()]).toEqual([1, 5]))
  await vi.waitFor(() => expect(connections.map(({ isOpen, token, received }) => [isOpen, token, received])).toEqual([[false, 'to listen', {}], [false, 'ticket 1', {}], [true, 'ticket 2', {}]]))
  media.close()
  await vi.waitFor(() => expect(connections.some(({ isOpen }) => isOpen)).toBe(false))
})
