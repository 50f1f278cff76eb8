/*
 * Feeds call packets to `checkNativeCall` and plug-in events to `handleListenNative`, then checks
 * which mocked plug-in, server or record functions they reach. `onLine` and `callId` in the user
 * store show whether the call slot is held and for whom. Within a test the order of packets
 * matters, since each one meets the state that the earlier ones left.
 */
import type { SocketPacket } from '@/wire/packet'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import * as api from '@/api/webrtc'
import { markPacketsHandled } from '@/data/messages/inbox'
import { confirmPacketBeforeHandling } from '@/messaging/connection/packetConfirmation'
import { callPlugin } from '@/platform/callPlugin'
import { useUser } from '@/store/user'
import { acquireCallSlot } from '../media/callSlot'
import { joinMeeting, openQuickMeetingSetup } from '../meetings/startMeeting'
import * as records from './callRecords'
import { checkNativeCall, formatSeconds, handleListenNative } from './nativeRtc'
import { openGroupCallFriendPicker } from './startCall'

vi.mock('@/platform/storage', () => ({ getStoredValue() {}, setStoredValue() {}, removeStoredValue() {} }))
vi.mock('@/platform/callPlugin', () => {
  // Must be defined inside the factory, because `vi.mock` is hoisted above the imports. Async,
  // since `logFailure` calls `.catch` on what the plug-in returns.
  const work = () => vi.fn(async () => {})
  return { callPlugin: { onWebrtcEventMessage: work(), onSingleIncomingCall: work(), onRoomIncomingCall: work(), callRoomVoice: work(), onCreateMeeting: work(), onJoinMeeting: work() } }
})
vi.mock('@/api/webrtc', () => ({ busyCall: vi.fn(async () => {}), busyCalls: vi.fn(async () => {}) }))
vi.mock('./currentCall', () => ({}))
vi.mock('@/data/messages/inbox', () => ({ markPacketsHandled: vi.fn(async () => {}) }))
vi.mock('@/messaging/connection/packetConfirmation', () => ({ confirmPacketBeforeHandling: vi.fn(async () => true) }))
// `checkNativeCall` needs the real `isMissedInvitation` and `parseMemberNamesById`, so only the
// saving functions are replaced.
vi.mock('./callRecords', async importOriginal => ({ ...await importOriginal<typeof records>(), saveCallInChat: vi.fn(), saveToCallHistory: vi.fn(), saveMissedCallIfGroup: vi.fn() }))

// Clears recorded calls but keeps the mocks' implementations. `callSlot` and `invitation` in
// nativeRtc.ts are module variables, which a new Pinia doesn't reset.
beforeEach(() => {
  vi.clearAllMocks()
  setActivePinia(createPinia())
  useUser().user = { id: 1, name: '我', telephone: '' }
})

const packet = (action: number, more: Partial<SocketPacket> = {}) => ({ action: String(action), sender: 2, receiver: 1, ...more }) as SocketPacket

it('passes calls to the plug-in, and reports busy to further callers', () => {
  const user = useUser()
  checkNativeCall(packet(901))
  // Needs no waiting: `startWithCallSlot` acquires the slot and calls the plug-in before its first
  // `await`.
  expect(callPlugin!.onSingleIncomingCall).toHaveBeenCalledWith(expect.objectContaining({ sender: 2, action: '901' }))
  expect([user.onLine, user.callId]).toEqual([true, 2])
  checkNativeCall(packet(900, { sender: 3 }))
  checkNativeCall(packet(910, { sender: 3, extra: 'tag' }))
  expect(api.busyCall).toHaveBeenCalledWith(3)
  expect(api.busyCalls).toHaveBeenCalledWith('tag')
  // Caller 3 isn't the `callId` 2 that holds the slot, so this cancellation leaves the current
  // call alone.
  checkNativeCall(packet(906, { sender: 3 }))
  expect(user.onLine).toBe(true)
  // The same person calls again after restarting the app.
  checkNativeCall(packet(900))
  expect(callPlugin!.onSingleIncomingCall).toHaveBeenCalledTimes(2)
  checkNativeCall(packet(906))
  expect(user.onLine).toBe(false)
  checkNativeCall(packet(950))
  // The two 906 packets were passed on, even the one from caller 3; 950 wasn't.
  expect(callPlugin!.onWebrtcEventMessage).toHaveBeenCalledTimes(2)
  checkNativeCall(packet(911, { extra: 'tag', content: '{"2":"安娜"}' }))
  expect(callPlugin!.onRoomIncomingCall).toHaveBeenCalledWith(expect.objectContaining({ 'message.extra': 'tag', 'member.logo': { 2: expect.stringMatching(/2$/) } }))
  // The inviter may have left the group call and call the user directly: that must not end the group call.
  checkNativeCall(packet(900))
  // A group call takes the slot without a peer, so caller 2 doesn't match it and gets "busy".
  expect(api.busyCall).toHaveBeenLastCalledWith(2)
})

it('refuses to start a call or a meeting while the user is on a live seat, because the room would hear it', async () => {
  const seat = acquireCallSlot()!
  openGroupCallFriendPicker('voice')
  await openQuickMeetingSetup()
  expect(await joinMeeting('123456789')).toBe(false)
  for (const work of [callPlugin!.callRoomVoice, callPlugin!.onCreateMeeting, callPlugin!.onJoinMeeting])
    expect(work).not.toHaveBeenCalled()
  // The same setup succeeds once the slot is free, which shows that the slot had blocked it.
  seat.release()
  await openQuickMeetingSetup()
  expect(callPlugin!.onCreateMeeting).toHaveBeenCalledOnce()
})

it('releases the call slot after a missed call, or one that the plug-in failed to start', async () => {
  // State 0 marks the invitation as missed, so it is saved before any slot is acquired.
  checkNativeCall(packet(910, { state: 0, extra: 'tag' }))
  expect(records.saveMissedCallIfGroup).toHaveBeenCalled()
  expect(callPlugin!.onRoomIncomingCall).not.toHaveBeenCalled()
  vi.mocked(callPlugin!.onSingleIncomingCall).mockRejectedValueOnce(new Error('no microphone'))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  checkNativeCall(packet(900))
  // `checkNativeCall` returns no promise, and the slot is released only after the rejection is
  // caught, hence the polling.
  await vi.waitFor(() => expect(useUser().onLine).toBe(false))
})

// The state is an index into `PAIR_CALL_EVENTS`, and role 0 gives direction 0. Type 1 means video,
// and 3,725,000 ms are 3725 s, or 01:02:05.
it.each([
  [0, 0, { event: 'hangup', direction: 0, type: 'video', callTime: '01:02:05' }],
  [2, 1, { event: 'rejectCall', direction: 1 }],
  [5, 1, { event: 'noAnswer', direction: 1 }],
])('saves the call reported by the plug-in: state %d, role %d', async (state, role, end) => {
  await handleListenNative({ key: 'ACTION_CALL_FINISHED', data: { state, role, type: 1, uid: 2, duration: 3_725_000 } })
  expect(records.saveCallInChat).toHaveBeenCalledWith(expect.objectContaining({ ...end, peerId: 2 }))
  expect(useUser().onLine).toBe(false)
})

it('confirms an invitation once its call is recorded, so that it isn\'t delivered again as missed', async () => {
  const invitation = packet(901, { id: 5 })
  checkNativeCall(invitation)
  expect(confirmPacketBeforeHandling).not.toHaveBeenCalled()
  const end = { key: 'ACTION_CALL_FINISHED', data: { state: 0, role: 1, type: 1, uid: 2, duration: 1000 } } as const
  await handleListenNative(end)
  // The plug-in may report an end twice: `confirmInvitation` clears `invitation` before it awaits
  // anything, so the second event finds nothing to confirm.
  await handleListenNative(end)
  expect(vi.mocked(confirmPacketBeforeHandling).mock.calls).toEqual([[invitation]])
  expect(markPacketsHandled).toHaveBeenCalledWith([invitation])
})

// Parts that are zero vanish, even in the middle: 3605 s has no minutes. Only minutes and seconds
// are padded, and only from 60 s on: 90,061 = 86,400 + 3600 + 60 + 1.
it.each([
  [0, '0秒'],
  [7, '7秒'],
  [60, '01分'],
  [62, '01分02秒'],
  [3605, '1小时05秒'],
  [90_061, '1天1小时01分01秒'],
])('formats %d seconds as %s', (whole, text) => expect(formatSeconds(whole)).toBe(text))
