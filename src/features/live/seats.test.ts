/*
 * Plays the server to `seatsIn`: seat lists and invitations go in through `hear`, while the mocked
 * engine gives or loses the answers to requests. The tests then compare the seat, the invitation
 * and the microphone with what the user wanted. Each calls `guest()` for fresh state and devices,
 * but the user store is shared by all of them, so a changed `onLine` has to be put back.
 */
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { Seat } from '@/wire/roomEngine'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/api/client'
import * as engine from '@/api/roomEngine'
import { useUser } from '@/store/user'
import { seatsIn } from './seats'
import '@/data/testAccount'

vi.mock('@/api/roomEngine')
// Permission is granted every time, so a 'refused' in these tests comes from the busy line alone.
vi.mock('@/frame/permissions', () => ({ CARD: {}, storage_space_text: async () => true }))
vi.mock('@/frame/overlays', () => ({ toast() {} }))
vi.mock('@/features/dynamics/follow', () => ({ setFollowed: async () => {} }))
vi.mock('@/store/avatars', () => ({ getAvatar: () => '' }))

setActivePinia(createPinia())
/**
 * The room's id is also its anchor's user id, by which `takeList` tells the anchor's seat from the
 * guests'.
 */
const [ANCHOR, ME] = [1, 2]

function guest() {
  const media = { sound: undefined as object | undefined, isMicrophoneOn: false, isSilenced: false }
  const devices = {
    media,
    // Switching off keeps `sound`, as muting does; only `closeMicrophone` drops it. Switching off
    // what was never opened leaves it undefined.
    setMicrophone: async (on: boolean) => void Object.assign(media, { sound: media.sound ?? (on ? {} : undefined), isMicrophoneOn: on }),
    closeMicrophone: () => void Object.assign(media, { sound: undefined, isMicrophoneOn: false }),
  }
  const state = { seats: [], ownSeat: 0, isFollowing: true, applications: [] } as unknown as Visit['state']
  const visit = { id: ANCHOR, me: { id: ME, name: '博文' }, isAnchor: false, state, devices, isOpen: () => true } as unknown as Visit
  const seats = seatsIn(visit, { order: async () => {} } as unknown as Talk)
  let number = 0
  // The number grows with each call, since a list that isn't newer than the last would be ignored.
  const sits = (...userIds: number[]) => seats.hear({ hear: 'seats', roomId: ANCHOR, list: { number: ++number, seats: userIds.map((userId, index): Seat => ({ index, userId, userName: '', isSuper: false, isBanned: false, isMuted: false })) } })
  const invite = () => seats.hear({ hear: 'request', roomId: ANCHOR, request: { requestId: 'one', requestAction: 5, userId: ANCHOR, userName: '' } })
  return { media, state, seats, sits, invite }
}

/**
 * Code 0 stands for no answer here: `answerInvitation` takes any other code for a refusal by the
 * server.
 */
const lost = () => new ApiError('', 0)

it('opens and closes the microphone with the seat, also when the answer gets lost', async () => {
  const { media, state, seats, sits, invite } = guest()
  invite()
  // The list with the new seat arrives before the request fails, so the microphone has to open by
  // the accepted invitation, without an answer.
  vi.mocked(engine.responseRemoteRequest).mockImplementationOnce(async () => {
    sits(ANCHOR, ME)
    throw lost()
  })
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  await vi.waitFor(() => expect(media.isMicrophoneOn).toBe(true))

  vi.mocked(engine.leaveSeat).mockRejectedValueOnce(lost())
  await expect(seats.work.leaveSeat()).rejects.toThrow()
  // Still on the seat, but nobody is heard who wanted to go.
  expect([state.ownSeat, state.ownMicrophone, media.isMicrophoneOn]).toEqual([2, 'muted', false])

  // This time the list without the user comes first. It has already closed the microphone when the
  // error arrives, so `sound` is gone and not just switched off.
  vi.mocked(engine.leaveSeat).mockImplementationOnce(async () => {
    sits(ANCHOR)
    throw lost()
  })
  await expect(seats.work.leaveSeat()).rejects.toThrow()
  expect(media.sound).toBeUndefined()
})

it('asks again who has accepted an invitation without an answer', async () => {
  const { state, seats, invite } = guest()
  invite()
  vi.mocked(engine.responseRemoteRequest).mockRejectedValueOnce(lost())
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  expect(state.invitation).toMatchObject({ requestId: 'one' })
  // With a code the refusal counts as an answer, and the invitation goes.
  vi.mocked(engine.responseRemoteRequest).mockRejectedValueOnce(new ApiError('该请求已失效', 500))
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  expect(state.invitation).toBeUndefined()
})

it('lets no room hear what is said in a call', async () => {
  const { media, state, seats, sits } = guest()
  await seats.work.apply()
  // Set after applying, so the wish for a seat is there and only the call keeps the microphone
  // shut.
  useUser().onLine = 2
  // The anchor agrees while his guest is on the phone.
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(state.ownMicrophone).toBe('muted'))
  expect([state.ownSeat, media.sound]).toEqual([2, undefined])
  // Taking the seat away brings `ownSeat` back to 0; otherwise the next `apply` would answer
  // 'waiting' before looking at the line.
  sits(ANCHOR)
  expect(await seats.work.apply()).toBe('refused')
  useUser().onLine = false
  expect(await seats.work.apply()).toBe('asked')
})
