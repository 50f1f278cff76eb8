import type { OwnMedia } from '@/features/media/ownMedia'
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { openMediaServer } from './mediaServer'

const fake = vi.hoisted(() => ({ rooms: [] as any[] }))

vi.mock('livekit-client', async (importOriginal) => {
  const { RoomEvent, Track } = await importOriginal<typeof import('livekit-client')>()
  const { EventEmitter } = await import('node:events')
  class Room extends EventEmitter {
    ticket = ''
    isOpen = false
    readonly published: string[] = []
    remoteParticipants = new Map(['1', '5'].map(identity => [identity, { identity, isMicrophoneEnabled: true, getTrackPublication: () => undefined }]))
    localParticipant = {
      publishTrack: async (_: unknown, { source }: { source: string }) => void this.published.push(source),
      unpublishTrack: async () => {},
      getTrackPublication: () => undefined,
    }

    async connect(_host: string, ticket: string) {
      Object.assign(this, { ticket, isOpen: true })
      fake.rooms.push(this)
    }

    async disconnect() {
      this.isOpen = false
      this.emit(RoomEvent.Disconnected)
    }
  }
  return { Room, RoomEvent, Track }
})

it('sends to a media server only from a seat, with a ticket for it, and shows only who sits', async () => {
  const own = shallowReactive({ sound: { readyState: 'live' }, isMicrophoneOn: true, isCameraOn: false, isSharing: false, isSilenced: false, facing: 'user' }) as unknown as OwnMedia
  const renewTicket = vi.fn(async () => `ticket ${renewTicket.mock.calls.length}`)
  const media = openMediaServer({ roomId: 1, me: 2, own, hasPicture: false, ticket: 'to listen', renewTicket, signal() {} })
  media.seat([1])
  await vi.waitFor(() => expect([...media.heard.keys()]).toEqual([1]))
  expect(fake.rooms[0]).toMatchObject({ ticket: 'to listen', published: [] })

  media.seat([1, 2])
  await vi.waitFor(() => expect(fake.rooms[1]?.published).toEqual(['microphone']))
  expect(fake.rooms.map(({ isOpen }) => isOpen)).toEqual([false, true])

  media.seat([1, 5])
  await vi.waitFor(() => expect([...media.heard.keys()]).toEqual([1, 5]))
  await vi.waitFor(() => expect(fake.rooms.map(({ isOpen, published }) => [isOpen, published.length])).toEqual([[false, 0], [false, 1], [true, 0]]))
  media.close()
  expect(fake.rooms.every(({ isOpen }) => !isOpen)).toBe(true)
})
