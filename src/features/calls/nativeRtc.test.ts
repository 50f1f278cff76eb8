import type { SocketPacket } from '@/wire/packet'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import * as api from '@/api/webrtc'
import { callPlugin } from '@/platform/callPlugin'
import { useUser } from '@/store/user'
import { takeLine } from '../media/line'
import { joinMeeting, startQuickMeeting } from '../meetings/start'
import { checkNativeCall, formatSeconds, handleListenNative } from './nativeRtc'
import * as records from './records'
import { callFriends } from './start'

vi.mock('@/platform/storage', () => ({ getStorage() {}, setStorage() {}, removeStorage() {} }))
vi.mock('@/platform/callPlugin', () => {
  const work = () => vi.fn(async () => {})
  return { callPlugin: { onWebrtcEventMessage: work(), onSingleIncomingCall: work(), onRoomIncomingCall: work(), callRoomVoice: work(), onCreateMeeting: work(), onJoinMeeting: work() } }
})
vi.mock('@/api/webrtc', () => ({ busyCall: vi.fn(async () => {}), busyCalls: vi.fn(async () => {}) }))
vi.mock('./present', () => ({}))
vi.mock('./records', async importOriginal => ({ ...await importOriginal<typeof records>(), keepInChat: vi.fn(), keepRecord: vi.fn(), keepMissed: vi.fn() }))

beforeEach(() => {
  vi.clearAllMocks()
  setActivePinia(createPinia())
  useUser().user = { id: 1, name: '我', telephone: '' }
})

const packet = (action: number, more: Partial<SocketPacket> = {}) => ({ action: String(action), sender: 2, receiver: 1, ...more }) as SocketPacket

it('hands calls to the plug-in, and tells who calls meanwhile that the line is taken', () => {
  const user = useUser()
  checkNativeCall(packet(901))
  expect(callPlugin!.onSingleIncomingCall).toHaveBeenCalledWith(expect.objectContaining({ sender: 2, action: '901' }))
  expect([user.onLine, user.callId]).toEqual([true, 2])
  checkNativeCall(packet(900, { sender: 3 }))
  checkNativeCall(packet(910, { sender: 3, extra: 'tag' }))
  expect(api.busyCall).toHaveBeenCalledWith(3)
  expect(api.busyCalls).toHaveBeenCalledWith('tag')
  checkNativeCall(packet(906, { sender: 3 }))
  expect(user.onLine).toBe(true)
  // The same person again: that app has started anew.
  checkNativeCall(packet(900))
  expect(callPlugin!.onSingleIncomingCall).toHaveBeenCalledTimes(2)
  checkNativeCall(packet(906))
  expect(user.onLine).toBe(false)
  checkNativeCall(packet(950))
  expect(callPlugin!.onWebrtcEventMessage).toHaveBeenCalledTimes(2)
  checkNativeCall(packet(911, { extra: 'tag', content: '{"2":"安娜"}' }))
  expect(callPlugin!.onRoomIncomingCall).toHaveBeenCalledWith(expect.objectContaining({ 'message.extra': 'tag', 'member.logo': { 2: expect.stringMatching(/2$/) } }))
})

it('lets nobody on a live seat begin a call or a meeting beside it: the room would hear it', async () => {
  const seat = takeLine()!
  callFriends('voice')
  await startQuickMeeting()
  expect(await joinMeeting('123456789')).toBe(false)
  for (const work of [callPlugin!.callRoomVoice, callPlugin!.onCreateMeeting, callPlugin!.onJoinMeeting])
    expect(work).not.toHaveBeenCalled()
  seat.release()
  await startQuickMeeting()
  expect(callPlugin!.onCreateMeeting).toHaveBeenCalledOnce()
})

it('leaves the line free after a call that was missed or that the plug-in can\'t begin', async () => {
  checkNativeCall(packet(910, { state: 0, extra: 'tag' }))
  expect(records.keepMissed).toHaveBeenCalled()
  expect(callPlugin!.onRoomIncomingCall).not.toHaveBeenCalled()
  vi.mocked(callPlugin!.onSingleIncomingCall).mockRejectedValueOnce(new Error('no microphone'))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  checkNativeCall(packet(900))
  await vi.waitFor(() => expect(useUser().onLine).toBe(false))
})

it.each([
  [0, 0, { event: 'hangup', direction: 0, type: 'video', callTime: '01:02:05' }],
  [2, 1, { event: 'rejectCall', direction: 1 }],
  [5, 1, { event: 'noAnswer', direction: 1 }],
])('keeps what the plug-in reports of a call: state %d, role %d', async (state, role, end) => {
  await handleListenNative({ key: 'ACTION_CALL_FINISHED', data: { state, role, type: 1, uid: 2, duration: 3_725_000 } })
  expect(records.keepInChat).toHaveBeenCalledWith(expect.objectContaining({ ...end, peerId: 2 }))
  expect(useUser().onLine).toBe(false)
})

it.each([
  [0, '0秒'],
  [7, '7秒'],
  [60, '01分'],
  [62, '01分02秒'],
  [3605, '1小时05秒'],
  [90_061, '1天1小时01分01秒'],
])('writes %d seconds as %s', (whole, text) => expect(formatSeconds(whole)).toBe(text))
