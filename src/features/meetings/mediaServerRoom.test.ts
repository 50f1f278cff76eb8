/*
 * Runs the joining code and the real client library against a fake server, in both directions.
 * What the server emits must reach the listener, whose calls are collected in order, and changes
 * to the user's reactive media must show up in what the connection has received. Both tests share
 * one fake server, and each join appends a connection to the same list.
 */
import type { MeetingRoomListener } from './meetingRoom'
import { DisconnectReason } from 'livekit-client'
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { fakeMediaServer, FakeTrack } from '@/features/media/testing'

const bo = { identity: '2', name: '博文' }
const chen = { identity: '3', name: '晨曦' }
const { connections } = await fakeMediaServer({ metadata: '{"muted":true}', people: [bo] })
/**
 * A static import would be evaluated before the browser globals are stubbed.
 */
const { joinMeetingOnMediaServer } = await import('./mediaServerRoom')

it('forwards the events of a media server room, and publishes the user\'s devices as they are', async () => {
  const told: string[] = []
  const people = new Map<number, any>()
  const own = shallowReactive<any>({ sound: new FakeTrack('audio'), isMicrophoneOn: true })
  const listener: MeetingRoomListener = {
    joined: ({ id, name, state }) => {
      people.set(id, state)
      told.push(`joined ${id} ${name}`)
    },
    left: id => told.push(`left ${id}`),
    event: ({ action }) => told.push(action),
    metadata: (text) => {
      // Plays the part of the meeting, which turns the microphone off when the metadata says so.
      // Devices are published only after that, so the server never gets an audible microphone.
      own.isMicrophoneOn = false
      told.push(text)
    },
    reconnecting: isReconnecting => told.push(isReconnecting ? 'reconnecting' : 'reconnected'),
    lost: () => told.push('lost'),
    joinedElsewhere: () => told.push('taken'),
    removed: () => told.push('removed'),
  }
  await joinMeetingOnMediaServer({ token: '', me: 1, own }, listener)
  const [connection] = connections
  // Compares the whole record, so a source that is no longer published must be gone, not just
  // false.
  const receives = (received: object) => vi.waitFor(() => expect(connection.received).toEqual(received))
  // Everybody was muted before the user joined.
  await receives({ microphone: false })

  connection.publishes(bo, 'microphone', 'camera', 'screen')
  // With camera and screen both published, the screen must win as the picture.
  await vi.waitFor(() => expect(people.get(2)).toMatchObject({ sound: { kind: 'audio' }, picture: { source: 'screen_share' }, devices: { isMicrophoneOn: true, isCameraOn: true, isSharing: true } }))

  own.picture = new FakeTrack('video')
  await receives({ microphone: false, camera: true })
  Object.assign(own, { isSharing: true, picture: new FakeTrack('video') })
  await receives({ microphone: false, screen: true })

  connection.joins(chen)
  connection.sends('{"action":"FINISH","fromUid":2}')
  // Names a participant as its sender, unlike the line before, and must be ignored: no 'REMOVE'
  // appears in the expected list.
  connection.sends('{"action":"REMOVE","fromUid":2}', '2')
  connection.sends('nonsense')
  const reconnect = connection.interrupt()
  // Bo goes during the interruption, yet 'left 2' is expected only after 'reconnected'.
  connection.leaves(bo)
  reconnect()
  await vi.waitFor(() => expect(told).toContain('reconnected'))
  connection.end()
  expect(told).toEqual(['{"muted":true}', 'joined 2 博文', 'joined 3 晨曦', 'FINISH', 'reconnecting', 'reconnected', 'left 2', 'lost'])
})

it.each([
  [DisconnectReason.DUPLICATE_IDENTITY, 'joinedElsewhere'],
  [DisconnectReason.PARTICIPANT_REMOVED, 'removed'],
] as const)('doesn\'t report connection end %s as a loss, after which the app would rejoin, but as \'%s\'', async (reason, what) => {
  const listener = { joined() {}, left() {}, event() {}, metadata() {}, reconnecting() {}, lost: vi.fn(), joinedElsewhere: vi.fn(), removed: vi.fn() }
  await joinMeetingOnMediaServer({ token: '', me: 1, own: shallowReactive<any>({}) }, listener)
  // The newest connection is this case's own; earlier joins left theirs in the list.
  connections.at(-1)!.end(reason)
  expect([listener.lost.mock.calls.length, listener[what].mock.calls.length]).toEqual([0, 1])
})
