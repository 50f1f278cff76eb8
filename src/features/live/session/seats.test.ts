/*
 * Tests that a guest's seat, microphone and requests stay in step when responses get lost, seats
 * change at awkward moments or a phone call is running. `guest` puts the real seats code and real
 * `LiveDevices` around a plain state object; the server API, audio capture and permission check
 * are mocked. The tests play the server by passing lists and requests to `receive` and
 * `applyEntrance`, then compare the state with the devices.
 */
import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import type { Seat, SeatRequest } from '@/wire/roomEngine'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { ApiError } from '@/api/client'
import * as engine from '@/api/roomEngine'
import { acquireCallSlot } from '@/features/media/callSlot'
import { FakeTrack } from '@/features/media/testing'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'
import { LiveDevices } from '../devices'
import { createRoomSeats } from './seats'
import '@/data/testAccount'

vi.mock('@/api/roomEngine')
vi.mock('@/platform/mediaCapture', () => ({ captureMicrophoneAndCamera: async () => [new FakeTrack('audio')] }))
/**
 * Vitest moves `vi.mock` above the imports, so a variable that a factory uses must be hoisted too.
 * Tests override the granted permission for one call at a time.
 */
const mayRecord = vi.hoisted(() => vi.fn(async () => true))
vi.mock('@/frame/above/permissions', () => ({ PERMISSION_CARD_INDEX: {}, storage_space_text: mayRecord }))
vi.mock('@/frame/overlays', () => ({ toast() {} }))
vi.mock('@/features/dynamics/follow', () => ({ setUserFollowed: async () => {} }))

setActivePinia(createPinia())
/**
 * The room's id is the anchor's user id, which is how the seats code finds the anchor in a list.
 */
const [ANCHOR, ME] = [1, 2]

function guest() {
  const devices = new LiveDevices()
  onTestFinished(() => devices.close())
  const { media } = devices
  // Needn't be reactive: the seats code watches the devices and the microphone's own seat, not
  // this object.
  const state = { seats: [], ownSeat: 'none', isFollowing: true, applications: [] } as unknown as LiveSessionContext['state']
  // `after` ignores the delay, so the retry that normally waits 2000 ms runs in the next timer
  // turn.
  const visit = { id: ANCHOR, me: { id: ME, name: '博文' }, isAnchor: false, state, devices, isOpen: () => true, after: (_: number, work: () => void) => void setTimeout(work) } as unknown as LiveSessionContext
  const sendCommand = vi.fn(async () => {})
  const seats = createRoomSeats(visit, { sendCommand } as unknown as RoomChat)
  let number = 0
  // Each list gets a higher number than the one before, as `applySeatList` ignores lists that
  // aren't newer.
  const listOf = (userIds: number[]) => ({ number: ++number, seats: userIds.map((userId, index): Seat => ({ index, userId, userName: '', isSuper: false, isBanned: false, isMuted: false })) })
  const sits = (...userIds: number[]) => seats.receive({ hear: 'seats', roomId: ANCHOR, list: listOf(userIds) })
  const comesBack = (requests: SeatRequest[], ...userIds: number[]) => seats.applyEntrance({ ...listOf(userIds), requests, userSeeTotal: 0, total: 0, userInfoList: [], ticket: '', film: '' })
  const invite = () => seats.receive({ hear: 'request', roomId: ANCHOR, request: { requestId: 'one', requestAction: 5, userId: ANCHOR, userName: '' } })
  return { devices, media, sendCommand, state, seats, sits, invite, comesBack }
}

const noResponse = () => new ApiError('', 0)

it('opens and closes the microphone with the seat, even when the response is lost', async () => {
  const { media, state, seats, sits, invite } = guest()
  invite()
  // The seat arrives before the request fails. The accepted invitation's id is stored before the
  // request, so `finishRequests` returns true and the microphone opens even though the answer
  // rejects.
  vi.mocked(engine.responseRemoteRequest).mockImplementationOnce(async () => {
    sits(ANCHOR, ME)
    throw noResponse()
  })
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  await vi.waitFor(() => expect(media.isMicrophoneOn).toBe(true))

  vi.mocked(engine.leaveSeat).mockRejectedValueOnce(noResponse())
  await expect(seats.work.leaveSeat()).rejects.toThrow()
  // Leaving failed: still on the seat, but muted.
  expect([state.ownSeat, state.ownMicrophone, media.isMicrophoneOn]).toEqual(['taken', 'muted', false])

  // Here the list without the user arrives first. It releases the microphone by itself, so the
  // lost response no longer matters.
  vi.mocked(engine.leaveSeat).mockImplementationOnce(async () => {
    sits(ANCHOR)
    throw noResponse()
  })
  await expect(seats.work.leaveSeat()).rejects.toThrow()
  expect(media.sound).toBeUndefined()
})

it('doesn\'t open the microphone if the seat is lost meanwhile', async () => {
  const { media, seats, sits } = guest()
  // Applies first, because the microphone only opens by itself on a seat that the user asked for.
  const sit = async () => {
    await seats.work.applyForSeat()
    sits(ANCHOR, ME)
  }
  await sit()
  let answer = () => {}
  // Stays pending until `answer` is called. Meanwhile the leaving blocks the microphone's queue,
  // so opening it for the second seat has to wait.
  const answered = new Promise<never>((_, reject) => answer = () => reject(noResponse()))
  vi.mocked(engine.leaveSeat).mockReturnValueOnce(answered)
  const leaving = seats.work.leaveSeat()
  sits(ANCHOR)
  // The next seat is taken and lost before the response about the first one arrives.
  await sit()
  sits(ANCHOR)
  // The failed leaving frees the queue. The waiting `openOnSeat` now runs, finds no seat and must
  // not open the microphone.
  answer()
  await expect(leaving).rejects.toThrow()
  // Gives the rest of the queue time to run; checking at once could pass before the microphone had
  // a chance to open.
  await new Promise(resolve => setTimeout(resolve))
  expect(media.sound).toBeUndefined()
})

it('shows the invitation again when accepting it got no response', async () => {
  const { state, seats, invite } = guest()
  invite()
  vi.mocked(engine.responseRemoteRequest).mockRejectedValueOnce(noResponse())
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  expect(state.invitation).toMatchObject({ requestId: 'one' })
  // This time the server does answer, with a refusal, so the invitation is removed instead of
  // shown again.
  vi.mocked(engine.responseRemoteRequest).mockRejectedValueOnce(new ApiError('该请求已失效', 500))
  await expect(seats.work.answerInvitation(true)).rejects.toThrow()
  expect(state.invitation).toBeUndefined()
})

it('keeps an invitation open while the microphone isn\'t available', async () => {
  const { state, seats, invite } = guest()
  invite()
  // The mock is shared between tests, so earlier calls must not count here.
  vi.mocked(engine.responseRemoteRequest).mockClear()
  const first = state.invitation
  mayRecord.mockResolvedValueOnce(false)
  await seats.work.answerInvitation(true)
  expect(engine.responseRemoteRequest).not.toHaveBeenCalled()
  // A new object makes the app show the invitation again.
  expect(state.invitation).toEqual(first)
  expect(state.invitation).not.toBe(first)

  // If the microphone isn't available, applying for a seat must not make the user follow the anchor.
  state.isFollowing = false
  mayRecord.mockResolvedValueOnce(false)
  expect([await seats.work.followAndApply(), state.isFollowing]).toEqual(['refused', false])
})

it('reports the microphone\'s real state, whatever has changed it', async () => {
  const { devices, state, sendCommand, sits } = guest()
  sendCommand.mockRejectedValueOnce(noResponse())
  // The user hasn't applied, so the microphone stays off while the list says unmuted. `isMuted`
  // and `isMicrophoneOn` are both false, which contradict each other, so the mute is reported; the
  // first attempt gets no response and is repeated.
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(sendCommand).toHaveBeenCalledTimes(2))
  expect(sendCommand).toHaveBeenLastCalledWith(ROOM_MESSAGE_TYPE.microphoneOff, '您静音了', { receiveId: ME }, true)
  expect(state.ownMicrophone).toBe('muted')
  // Goes past `setMuted` on purpose: the state must follow the device itself.
  await devices.setMicrophone(true)
  expect(state.ownMicrophone).toBe('open')
})

it('applies the server\'s current state after a lost connection', async () => {
  const { media, state, seats, sits, comesBack } = guest()
  const own: SeatRequest = { requestId: 'own', requestAction: 4, userId: ME, userName: '博文' }
  await seats.work.applyForSeat()
  // The application is still in the server's requests, so it stays open; without it, the next call
  // resets `ownSeat` to 'none'.
  comesBack([own], ANCHOR)
  expect(state.ownSeat).toBe('applied')
  comesBack([], ANCHOR)
  expect(state.ownSeat).toBe('none')
  expect(await seats.work.applyForSeat()).toBe('applied')
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(media.isMicrophoneOn).toBe(true))
  // The user had a seat, but the new list lacks it: the microphone is released, and the invitation
  // sent along is shown.
  comesBack([{ requestId: 'two', requestAction: 5, userId: ANCHOR, userName: '' }], ANCHOR)
  expect([state.ownSeat, media.sound, state.invitation?.requestId]).toEqual(['none', undefined, 'two'])
})

it('counts only open applications that nobody has seen', async () => {
  const { state, seats } = guest()
  // Callers use different user ids, because a new application replaces an earlier one by the same
  // user.
  const asks = (requestId: string, userId: number) => seats.receive({ hear: 'request', roomId: ANCHOR, request: { requestId, requestAction: 4, userId, userName: '' } })
  asks('a', 3)
  asks('b', 4)
  seats.receive({ hear: 'withdrawn', roomId: ANCHOR, requestId: 'a' })
  expect(state.newApplications).toBe(1)
  // Opening the list marks 'b' as seen, which brings the count from 1 to 0. Then 'c' arrives: two
  // applications are open, one of them new.
  vi.mocked(engine.getSeatApplicationList).mockResolvedValueOnce({ data: [{ requestId: 'b', requestAction: 4, userId: 4, userName: '' }] } as never)
  await seats.work.openApplications()
  asks('c', 5)
  expect([state.applications.length, state.newApplications]).toEqual([2, 1])
})

it('doesn\'t send the sound of a phone call to the room', async () => {
  const { media, state, seats, sits } = guest()
  await seats.work.applyForSeat()
  const call = acquireCallSlot()!
  // The anchor accepts the application while the guest is in a call.
  sits(ANCHOR, ME)
  await vi.waitFor(() => expect(state.ownMicrophone).toBe('muted'))
  // The call still holds the slot, so unmuting fails and no sound track may exist.
  await seats.work.setMuted(false)
  expect([state.ownSeat, media.sound]).toEqual(['taken', undefined])
  call.release()
  await seats.work.setMuted(false)
  // Getting no slot shows that the open microphone now holds it, so a call can't start beside it.
  expect([state.ownMicrophone, acquireCallSlot()]).toEqual(['open', undefined])

  sits(ANCHOR)
  // Succeeds only because losing the seat has given the slot back.
  const next = acquireCallSlot()!
  expect(await seats.work.applyForSeat()).toBe('refused')
  next.release()
  expect(await seats.work.applyForSeat()).toBe('applied')
})
