/*
 * Puts the seat logic through the cases where an answer gets lost, comes late, or arrives after
 * the list of seats. `guest` builds a visitor with fake devices and hands back helpers that play
 * the server: lists of seats, an invitation, a full entrance. The tests call `seats.work` as the
 * page would, feed in what the server says, and then read the shared `state` and `media`. The
 * engine mocks, the store and `mayRecord` are shared by the whole file, so what one test sets or
 * counts can reach the next.
 */
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { Seat, SeatRequest } from '@/wire/roomEngine'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { ApiError } from '@/api/client'
import * as engine from '@/api/roomEngine'
import { useUser } from '@/store/user'
import { SAYS } from '@/wire/roomEngine'
import { seatsIn } from './seats'
import '@/data/testAccount'

// Without a factory the module's functions become mocks; the tests steer them one call at a time
// with the `Once` variants.
vi.mock('@/api/roomEngine')
/**
 * Hoisted because the factory below runs before the file's ordinary constants exist.
 */
const mayRecord = vi.hoisted(() => vi.fn(async () => true))
vi.mock('@/frame/above/permissions', () => ({ CARD: {}, storage_space_text: mayRecord }))
vi.mock('@/frame/overlays', () => ({ toast() {} }))
vi.mock('@/features/dynamics/follow', () => ({ setFollowed: async () => {} }))

// The seat code calls `useUser` outside any component, so a store has to be active before the
// first guest is made.
setActivePinia(createPinia())
const [ANCHOR, ME] = [1, 2]

/**
 * A visitor who follows the anchor and has no seat yet. The casts let the fakes carry just the
 * fields that these tests touch.
 */
function guest() {
  const media = shallowReactive({ sound: undefined as object | undefined, isMicrophoneOn: false, isSilenced: false })
  const devices = {
    media,
    // Switching off keeps the sound and turns the flag, whereas `closeMicrophone` drops the sound
    // too. So `isMicrophoneOn` false means muted, and `sound` undefined means that the microphone
    // was given back.
    setMicrophone: async (on: boolean) => void Object.assign(media, { sound: media.sound ?? (on ? {} : undefined), isMicrophoneOn: on }),
    closeMicrophone: () => void Object.assign(media, { sound: undefined, isMicrophoneOn: false }),
  }
  const state = { seats: [], ownSeat: 'none', isFollowing: true, applications: [] } as unknown as Visit['state']
  const visit = { id: ANCHOR, me: { id: ME, name: '博文' }, isAnchor: false, state, devices, isOpen: () => true } as unknown as Visit
  const order = vi.fn(async () => {})
  const seats = seatsIn(visit, { order } as unknown as Talk)
  // Counts up over all lists of this guest, from 1: `takeList` drops a list whose number isn't
  // higher than the last one, so a repeated number would make a step do nothing.
  let number = 0
  const listOf = (userIds: number[]) => ({ number: ++number, seats: userIds.map((userId, index): Seat => ({ index, userId, userName: '', isSuper: false, isBanned: false, isMuted: false })) })
  const sits = (...userIds: number[]) => seats.hear({ hear: 'seats', roomId: ANCHOR, list: listOf(userIds) })
  const comesBack = (requests: SeatRequest[], ...userIds: number[]) => seats.take({ ...listOf(userIds), requests, userSeeTotal: 0, total: 0, userInfoList: [], ticket: '', film: '' })
  const invite = () => seats.hear({ hear: 'request', roomId: ANCHOR, request: { requestId: 'one', requestAction: 5, userId: ANCHOR, userName: '' } })
  return { devices, media, order, state, seats, sits, invite, comesBack }
}

/**
 * Status 0 stands for a request that got no answer; the 500 used further down is an answer, and a
 * refusal.
 */
const lost = () => new ApiError('', 0)

it('opens and closes the microphone with the seat, also when the answer gets lost', async () => {
  const { media, state, seats, sits, invite } = guest()
  invite()
  // The seat arrives inside the request, before it fails. `accepted` is set before the request
  // goes out, so the list already finds a wanted seat and opens the microphone.
  vi.mocked(engine.responseRemoteRequest).mockImplementationOnce(async () => {
    sits(ANCHOR, ME)
    throw lost()
  })
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  await vi.waitFor(() => expect(media.isMicrophoneOn).toBe(true))

  vi.mocked(engine.leaveSeat).mockRejectedValueOnce(lost())
  await expect(seats.work.leaveSeat()).rejects.toThrow()
  // Still on the seat, but nobody is heard who wanted to go.
  expect([state.ownSeat, state.ownMicrophone, media.isMicrophoneOn]).toEqual(['taken', 'muted', false])

  // This time the list without the user comes before the failure: the list alone ends the seat and
  // closes the microphone, though the request itself is reported as failed.
  vi.mocked(engine.leaveSeat).mockImplementationOnce(async () => {
    sits(ANCHOR)
    throw lost()
  })
  await expect(seats.work.leaveSeat()).rejects.toThrow()
  expect(media.sound).toBeUndefined()
})

// The late failure belongs to the first seat. By then a second one has come and gone, and handling
// that failure must not bring back a microphone for either.
it('opens no microphone for a seat that is gone by then', async () => {
  const { media, seats, sits } = guest()
  // Applying first makes the seat a wanted one, so the list that follows asks for the microphone
  // to be opened.
  const sit = async () => {
    await seats.work.apply()
    sits(ANCHOR, ME)
  }
  await sit()
  let answer = () => {}
  const answered = new Promise<never>((_, reject) => answer = () => reject(lost()))
  vi.mocked(engine.leaveSeat).mockReturnValueOnce(answered)
  const leaving = seats.work.leaveSeat()
  sits(ANCHOR)
  // The next seat comes and goes while the answer about the first one is still on its way.
  await sit()
  sits(ANCHOR)
  answer()
  await expect(leaving).rejects.toThrow()
  // A timer runs after the promise callbacks that are already queued, so whatever the rejection
  // sets off has had its turn before the check.
  await new Promise(resolve => setTimeout(resolve))
  expect(media.sound).toBeUndefined()
})

it('asks again who has accepted an invitation without an answer', async () => {
  const { state, seats, invite } = guest()
  invite()
  // No answer leaves it unknown whether the server took the yes, so the same request is put to the
  // user again.
  vi.mocked(engine.responseRemoteRequest).mockRejectedValueOnce(lost())
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  expect(state.invitation).toMatchObject({ requestId: 'one' })
  // A refusal by the server is final: the invitation goes away instead of being repeated.
  vi.mocked(engine.responseRemoteRequest).mockRejectedValueOnce(new ApiError('该请求已失效', 500))
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  expect(state.invitation).toBeUndefined()
})

it('leaves an invitation open to who can\'t be heard just now', async () => {
  const { state, seats, invite } = guest()
  invite()
  // Earlier tests have called this mock too; without clearing, their calls would make the check
  // below fail.
  vi.mocked(engine.responseRemoteRequest).mockClear()
  const first = state.invitation
  mayRecord.mockResolvedValueOnce(false)
  await seats.work.answerInvitation(true)
  expect(engine.responseRemoteRequest).not.toHaveBeenCalled()
  // Another object: the question is asked again.
  expect(state.invitation).toEqual(first)
  // `toEqual` compares contents, `toBe` identity: same request, but a fresh object, which is what
  // makes the change noticeable to whoever watches the state.
  expect(state.invitation).not.toBe(first)

  // Nor does a refused microphone make anybody follow the anchor.
  state.isFollowing = false
  // `applyAsFan` follows the anchor after the microphone check, so a refusal there has to leave
  // `isFollowing` untouched.
  mayRecord.mockResolvedValueOnce(false)
  expect([await seats.work.applyAsFan(), state.isFollowing]).toEqual(['refused', false])
})

it('says what the microphone does, whoever has opened it', async () => {
  const { devices, state, order, sits } = guest()
  // Seated without having applied or accepted, so the microphone stays shut and the room is told
  // quietly that it is off.
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(order).toHaveBeenLastCalledWith(SAYS.microphoneOff, '您静音了', { receiveId: ME }, true))
  expect(state.ownMicrophone).toBe('muted')
  // Opened through the devices, past the seat code: `ownMicrophone` has to follow the media, not
  // the calls made here.
  await devices.setMicrophone(true)
  expect(state.ownMicrophone).toBe('open')
})

it('takes over how things stand after a break', async () => {
  const { media, state, seats, sits, comesBack } = guest()
  const own: SeatRequest = { requestId: 'own', requestAction: 4, userId: ME, userName: '博文' }
  await seats.work.apply()
  // The user's own application is among the open requests, so he still waits. In the next entrance
  // it is missing, and he may apply afresh.
  comesBack([own], ANCHOR)
  expect(state.ownSeat).toBe('asked')
  comesBack([], ANCHOR)
  expect(state.ownSeat).toBe('none')
  expect(await seats.work.apply()).toBe('asked')
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(media.isMicrophoneOn).toBe(true))
  // One entrance takes the seat away and brings an invitation: the seat ends, the sound is closed,
  // and request 'two' is shown.
  comesBack([{ requestId: 'two', requestAction: 5, userId: ANCHOR, userName: '' }], ANCHOR)
  expect([state.ownSeat, media.sound, state.invitation?.requestId]).toEqual(['none', undefined, 'two'])
})

// After 'a' is withdrawn, 'b' alone is new. Looking marks 'b' as seen, then 'c' arrives: two
// applications stand, one of them new.
it('counts only applications that still stand and that nobody has looked at', async () => {
  const { state, seats } = guest()
  const asks = (requestId: string, userId: number) => seats.hear({ hear: 'request', roomId: ANCHOR, request: { requestId, requestAction: 4, userId, userName: '' } })
  asks('a', 3)
  asks('b', 4)
  seats.hear({ hear: 'withdrawn', roomId: ANCHOR, requestId: 'a' })
  expect(state.newApplications).toBe(1)
  // Looking reads `data` from the answer, so this call needs a real value where the bare mock
  // would give none.
  vi.mocked(engine.getSeatApplicationList).mockResolvedValueOnce({ data: [{ requestId: 'b', requestAction: 4, userId: 4, userName: '' }] } as never)
  await seats.work.lookAtApplications()
  asks('c', 5)
  expect([state.applications.length, state.newApplications]).toEqual([2, 1])
})

it('lets no room hear what is said in a call', async () => {
  const { media, state, seats, sits } = guest()
  await seats.work.apply()
  // Set between applying and sitting down: the seat is wanted, but the call keeps the microphone
  // shut.
  useUser().onLine = 2
  // The anchor agrees while his guest is on the phone.
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(state.ownMicrophone).toBe('muted'))
  expect([state.ownSeat, media.sound]).toEqual(['taken', undefined])
  sits(ANCHOR)
  expect(await seats.work.apply()).toBe('refused')
  // The line is free again; the same application that was refused a moment ago now goes through.
  useUser().onLine = false
  expect(await seats.work.apply()).toBe('asked')
})
