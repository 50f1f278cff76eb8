import type { RoomListener } from './room'
import { expect, it, vi } from 'vitest'
import { nextTick, shallowReactive } from 'vue'
import { enterLive } from './liveRoom'

const fake = vi.hoisted(() => ({ room: undefined as any }))

vi.mock('livekit-client', async (importOriginal) => {
  const { DisconnectReason, RoomEvent, Track } = await importOriginal<typeof import('livekit-client')>()
  const { EventEmitter } = await import('node:events')
  class Room extends EventEmitter {
    metadata = '{"muted":true}'
    remoteParticipants = new Map([['2', participant('2', '博文')]])
    localParticipant = {
      published: [] as string[],
      async publishTrack(track: { name: string }, { source }: { source: string }) {
        this.published.push(`+${track.name} ${source}`)
      },
      async unpublishTrack(track: { name: string }) {
        this.published.push(`-${track.name}`)
      },
      getTrackPublication: () => ({ mute: async () => {}, unmute: async () => {} }),
    }

    constructor() {
      super()
      fake.room = this
    }

    async prepareConnection() {}
    async connect() {}
    async disconnect() {
      this.emit(RoomEvent.Disconnected)
    }
  }
  return { DisconnectReason, Room, RoomEvent, Track }
})

function participant(identity: string, name: string) {
  const tracks: Record<string, object> = {}
  return {
    identity,
    name,
    tracks,
    isMicrophoneEnabled: false,
    isCameraEnabled: false,
    isScreenShareEnabled: false,
    getTrackPublication: (source: string) => tracks[source] && { track: tracks[source] },
  }
}

it('tells of a media server\'s room what the pages know, and sends the own devices as they are', async () => {
  const told: string[] = []
  const people = new Map<number, any>()
  const listener: RoomListener = {
    joined: ({ id, name, state }) => {
      people.set(id, state)
      told.push(`joined ${id} ${name}`)
    },
    left: id => told.push(`left ${id}`),
    news: ({ action }) => told.push(action),
    metadata: text => told.push(text),
    lost: () => told.push('lost'),
    taken: () => told.push('taken'),
  }
  const own = shallowReactive<any>({ sound: { name: 'voice', readyState: 'live' }, isMicrophoneOn: true })
  await enterLive({ token: '', me: 1, own }, listener)
  const { room } = fake
  const [bo] = room.remoteParticipants.values()
  Object.assign(bo, { isScreenShareEnabled: true, isMicrophoneEnabled: true })
  Object.assign(bo.tracks, { microphone: { mediaStreamTrack: 'his voice' }, camera: 'his face', screen_share: 'his screen' })
  room.emit('trackSubscribed', {}, {}, bo)
  expect(people.get(2)).toEqual({ sound: 'his voice', picture: 'his screen', devices: { isMicrophoneOn: true, isCameraOn: false, isSharing: true } })

  own.picture = { name: 'face', readyState: 'live' }
  await nextTick()
  own.isSharing = true
  own.picture = { name: 'screen', readyState: 'live' }
  await vi.waitFor(() => expect(room.localParticipant.published).toEqual(['+voice microphone', '+face camera', '-face', '+screen screen_share']))

  room.emit('participantConnected', participant('3', '晨曦'))
  room.emit('dataReceived', new TextEncoder().encode('{"action":"FINISH","fromUid":2}'))
  room.emit('dataReceived', new TextEncoder().encode('{"action":"REMOVE","fromUid":2}'), bo)
  room.emit('dataReceived', new TextEncoder().encode('nonsense'))
  room.emit('participantDisconnected', bo)
  room.emit('disconnected')
  expect(told).toEqual(['{"muted":true}', 'joined 2 博文', 'joined 3 晨曦', 'FINISH', 'left 2', 'lost'])
})
