/*
 * Checks how calls behave when requests fail, come late or cross each other. The server, storage,
 * microphone and backlog are replaced by mocks, and fake timers let retries and slow requests pass
 * without waiting. Most tests create a `PairCall`, end it with `leave`, and look at which requests
 * went out in which order. The last one sends a `GroupCall` packets from its host and watches the
 * shared `sound` track.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/api/client'
import * as api from '@/api/webrtc'
import { catchUp } from '@/messaging/backlog/catchUp'
import { ACTION } from '@/wire/packets'
import { GroupCall } from './groupCall'
import { PairCall } from './pairCall'

vi.mock('@/platform/storage', () => ({ getStoredValue() {}, setStoredValue() {}, removeStoredValue() {} }))
/**
 * `vi.mock` is hoisted above this line. That works because the factory below touches `sound` only
 * when the microphone is captured.
 */
const sound = { kind: 'audio', enabled: true, stop() {} }
vi.mock('@/platform/mediaCapture', () => ({ captureMicrophoneAndCamera: async () => [sound] }))
vi.mock('@/messaging/backlog/catchUp', () => ({ catchUp: vi.fn(async () => {}) }))
vi.mock('@/platform/background', () => ({ keepRunningInBackground: () => () => {} }))
vi.mock('@/api/webrtc', () => ({ callVoice: vi.fn(async () => {}), cancelCall: vi.fn(), rejectCall: vi.fn(), voiceSwitch: vi.fn(async () => {}) }))

it.each([
  ['keeps retrying to report the end of a call while the user calls somebody else', 3, 2],
  ['stops retrying to report the end once the same person is called again', 2, 1],
])('%s', async (_, next, times) => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const cancel = vi.mocked(api.cancelCall).mockReset()
  // Only the first report fails, so a second request for person 2 can only be a retry.
  cancel.mockRejectedValueOnce(new ApiError('', 0)).mockResolvedValue(undefined)
  const call = new PairCall('voice', true, 1, 2)
  await call.dial()
  call.leave()
  // Lets the first report fail before the other call exists.
  await vi.advanceTimersByTimeAsync(100)
  // Creating the call is enough to stop the retries for the same person; it is never dialled here.
  const other = new PairCall('voice', true, 1, next)
  await vi.advanceTimersByTimeAsync(5000)
  expect(cancel.mock.calls.map(([id]) => id)).toEqual(Array.from({ length: times }, () => 2))
  other.leave()
  vi.useRealTimers()
})

it('calls somebody again only after a slow request has ended the previous call, which would end this one', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const requests: string[] = []
  vi.mocked(api.callVoice).mockImplementation(async () => void requests.push('call'))
  // Noted when the request is answered, not when it is sent. Otherwise the order below wouldn't
  // show that the new call waited for the end of the old one.
  vi.mocked(api.cancelCall).mockReset().mockImplementationOnce(() => new Promise(resolve => setTimeout(() => resolve(requests.push('cancelled')), 1000)))
  const calls = [new PairCall('voice', true, 1, 2)]
  await calls[0].dial()
  calls[0].leave()
  calls.push(new PairCall('voice', true, 1, 2))
  // `dial` must return before the old call is cancelled: the fake clock stands still until the
  // next line, so waiting for the request here would hang the test.
  await calls[1].dial()
  await vi.advanceTimersByTimeAsync(2000)
  expect(requests).toEqual(['call', 'cancelled', 'call'])
  calls[1].leave()
  vi.useRealTimers()
})

it('doesn\'t refuse the call of somebody who calls back while the network is lost', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const refuse = vi.mocked(api.rejectCall).mockRejectedValueOnce(new ApiError('', 0))
  let next: PairCall | undefined
  // The first attempt to catch up fails, too. The second one brings a new call from the same
  // person, as if it had been waiting on the server.
  vi.mocked(catchUp).mockRejectedValueOnce(new ApiError('', 0)).mockImplementationOnce(async () => void (next = new PairCall('voice', false, 1, 2)))
  new PairCall('voice', false, 1, 2).leave()
  await vi.advanceTimersByTimeAsync(10_000)
  // A single refusal means that the failed one wasn't repeated after the new call had arrived,
  // which would have refused that call instead.
  expect([next?.state.step, refuse.mock.calls.length]).toEqual(['ringing', 1])
  next?.leave()
  vi.useRealTimers()
})

it('isn\'t ended by the late hang-up of an earlier call before it is answered', () => {
  setActivePinia(createPinia())
  for (const isCaller of [true, false]) {
    const call = new PairCall('voice', isCaller, 1, 2)
    // Taken before the packet arrives, because caller and callee start with different steps and
    // neither may change.
    const { step } = call.state
    call.receive({ action: ACTION.callHungUp, sender: 2, receiver: 1 } as never)
    expect(call.state.step).toBe(step)
    call.leave()
  }
})

it('cancels an invitation without a response, because the other phone may ring all the same', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const cancel = vi.mocked(api.cancelCall).mockReset()
  // The invitation fails only after 65 seconds; `setTimeout` hands the error on to `reject`.
  vi.mocked(api.callVoice).mockImplementationOnce(() => new Promise((_, reject) => setTimeout(reject, 65_000, new ApiError('', 0))))
  const call = new PairCall('voice', true, 1, 2)
  await call.dial()
  await vi.advanceTimersByTimeAsync(66_000)
  // The call is over on this side, and the other person was sent exactly one cancellation.
  expect([call.state.step, cancel.mock.calls]).toEqual([undefined, [[2, false]]])
  vi.useRealTimers()
})

it.each([
  ['turns the microphone on again when the host unmutes everybody', ACTION.groupCallUnmuted, true],
  ['leaves the microphone off when the host has left, until the user turns it on', ACTION.groupCallLeft, false],
])('%s', async (_, action, isHeard) => {
  setActivePinia(createPinia())
  const call = new GroupCall({ kind: 'voice', isCaller: false, me: { id: 1, name: '安娜' }, tag: 'tag', host: 2, people: { 1: '安娜', 2: '博文', 3: '晨曦' } })
  const { devices } = call
  await devices.open({ microphone: true, camera: false })
  const hear = (action: string) => call.receive({ action, sender: 2, receiver: 1, content: '2', extra: 'tag', title: 'tag' } as never)
  // The array is evaluated from left to right, so `sound.enabled` is read after the packet has
  // been handled.
  expect([hear(ACTION.groupCallMuted), sound.enabled]).toEqual([true, false])
  hear(action)
  // Both packets lift the host's silence, but only unmuting also turns the microphone on again.
  expect([sound.enabled, devices.media.isMicrophoneOn, devices.media.isSilenced]).toEqual([isHeard, isHeard, false])
  // With the silence lifted, the user's own switch must work in both cases.
  await devices.setMicrophone(true)
  expect(sound.enabled).toBe(true)
  call.leave()
})
