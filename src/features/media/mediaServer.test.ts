/*
 * Tests `joinMediaServer` against a fake server: muted microphones stay silent, failed publishing
 * is retried, and devices outlive a connection. Each test makes its media with `devices`,
 * publishes them through `join`, then changes the media or the connection and waits for what the
 * server receives.
 */
import type { OwnMedia } from './ownMedia'
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { fakeMediaServer, FakeTrack } from './testing'

/**
 * Must be ready before `./mediaServer` loads, which registers its unload handler while loading.
 * Static imports would run first, hence the `await import` below.
 */
const { connections, page } = await fakeMediaServer({ metadata: '', people: [] })
const { joinMediaServer } = await import('./mediaServer')

type Own = { -readonly [Name in keyof OwnMedia]: OwnMedia[Name] }
function devices(state: Partial<OwnMedia> = {}) {
  // Reactive because publishing watches these fields; a plain object's changes would go unnoticed.
  const own = shallowReactive({ sound: new FakeTrack('audio'), picture: new FakeTrack('video'), isMicrophoneOn: true, isSilenced: false, ...state }) as unknown as Own
  own.sound!.enabled = own.isMicrophoneOn && !own.isSilenced
  return own
}

async function join(own: OwnMedia) {
  const lost = vi.fn()
  const session = await joinMediaServer('', { joined() {}, left() {}, lost })
  session.publish(own)
  // All tests share `connections`; the newest is the one just joined.
  const connection = connections.at(-1)!
  // Publishing is asynchronous, so this polls. `toEqual` also requires the camera in each check.
  const receives = (microphone: boolean) => vi.waitFor(() => expect(connection.received).toEqual({ microphone, camera: true }))
  return { connection, lost, receives, session }
}

it.each<[string, Partial<OwnMedia>]>([
  ['muted by the user', { isMicrophoneOn: false }],
  ['muted by the host', { isSilenced: true }],
])('never transmits a microphone that is %s', async (_, state) => {
  const own = devices(state)
  const sound = own.sound!
  const { connection, receives } = await join(own)
  await receives(false)
  connection.interrupt()()
  await receives(false)
  connection.unmutesUser()
  // The server already receives a muted microphone, so the next check could pass before the
  // unmuting has any effect.
  await new Promise(resolve => setTimeout(resolve, 20))
  await receives(false)
  expect(sound.enabled).toBe(false)
  // Keeps the next check from passing on an empty history.
  expect(connection.history.length).toBeGreaterThan(2)
  // Catches even a brief unmuting that polling would miss.
  expect(connection.history.filter(({ microphone }) => microphone)).toEqual([])
  // Shows that the same track is heard once neither mute applies, so the silence above came from
  // muting.
  Object.assign(own, { isMicrophoneOn: true, isSilenced: false })
  await receives(true)
  Object.assign(own, state)
  await receives(false)
})

it('publishes a microphone again after the first attempt has failed', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const own = devices()
  const { connection, receives } = await join(own)
  await receives(true)
  connection.failsNextTrack = true
  own.sound = new FakeTrack('audio') as unknown as MediaStreamTrack
  await vi.waitFor(() => expect(connection.received).toEqual({ camera: true }))
  // The retry comes after 2000 ms, longer than `waitFor` waits by default.
  await vi.waitFor(() => expect(connection.received).toEqual({ microphone: true, camera: true }), 4000)
})

it('keeps the devices open when the connection ends, and publishes them again after rejoining', async () => {
  const own = devices()
  const first = await join(own)
  await first.receives(true)
  first.connection.end()
  expect(first.lost).toHaveBeenCalledOnce()
  // Reuses the same tracks. Publishing skips a track that isn't 'live', so this fails if the lost
  // connection has stopped them.
  const next = await join(own)
  await next.receives(true)

  // Browsers also fire `beforeunload` when the user taps a phone number, which must not end the connection.
  page.dispatchEvent(new Event('beforeunload'))
  await next.receives(true)
  expect(next.connection.isOpen).toBe(true)
  page.dispatchEvent(new Event('pagehide'))
  await vi.waitFor(() => expect(next.connection.isOpen).toBe(false))
  expect([own.sound, own.picture].map(track => track!.readyState)).toEqual(['live', 'live'])
})
