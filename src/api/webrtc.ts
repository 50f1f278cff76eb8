import type { AjaxOptions } from './client'
import type { Id } from '@/common/ids'
import type { CallCode, CallMemberMap, SessionDescription } from '@/wire/webrtc'
import { ajax } from './client'

const post = (path: string, data: object, isJson: boolean, more: Pick<AjaxOptions, 'quiet' | 'callerRetries' | 'idempotencyKey'>): Promise<unknown> =>
  ajax({ url: `/webrtc/${path}`, method: 'POST', data, isJson, needToken: true, keepalive: !isJson, ...more })

/** Sends a call request that the user waits for, such as inviting members. Errors are shown. */
const postVisibly = (path: string, data: object, isJson = false) => post(path, data, isJson, {})
/**
 * Sends a request that starts or accepts a call. Without a response, the calling code sends it again; with the same
 * `idempotencyKey`, that doesn't start a second call.
 */
const postWithRetry = (path: string, data: object, isJson: boolean, idempotencyKey?: string) => post(path, data, isJson, { callerRetries: true, idempotencyKey })
/** Sends a signal of a call in progress, such as hanging up. Errors aren't shown. */
const postQuietly = (path: string, data: object, isJson = false) => post(path, data, isJson, { quiet: true })

/** Starts a one-to-one voice call. In all one-to-one requests, `targetId` or `uid` is the other user. */
export const callVoice = (targetId: Id, idempotencyKey: string) => postWithRetry('voice', { targetId }, false, idempotencyKey)
export const callVideo = (targetId: Id, idempotencyKey: string) => postWithRetry('video', { targetId }, false, idempotencyKey)
export const acceptCall = (targetId: Id) => postWithRetry('accept', { targetId }, false)
export const rejectCall = (targetId: Id) => postQuietly('reject', { targetId })
export const busyCall = (targetId: Id) => postQuietly('busy', { targetId })
export const cancelCall = (targetId: Id, isVideo: boolean) => postQuietly('cancel', { targetId, type: isVideo ? 0 : 1 })
export const hangup = (targetId: Id) => postQuietly('hangup', { targetId })
export const transmitoffer = (uid: Id, content: string) => postQuietly('transmit/offer', { uid, content }, true)
export const transmitanswer = (uid: Id, content: string) => postQuietly('transmit/answer', { uid, content }, true)
/** Sends a connection candidate to the other user: `content` is JSON with `candidate`, `sdpMLineIndex` and `sdpMid`. */
export const transmitice = (uid: Id, content: string) => postQuietly('transmit/ice', { uid, content }, true)

/** Starts a group call, identified by its `tag`. */
export const callVoices = (member: CallMemberMap, tag: string) => postWithRetry('group/voice', { member, tag }, true, tag)
export const callVideos = (member: CallMemberMap, tag: string) => postWithRetry('group/video', { member, tag }, true, tag)
export const acceptCalls = (tag: string, isVideo: boolean) => postWithRetry('group/accept', { audio: 1, video: Number(isVideo), tag }, true)
export const rejectCalls = (tag: string) => postQuietly('group/reject', { tag })
export const busyCalls = (tag: string) => postQuietly('group/busy', { tag })
export const cancelCalls = (tag: string) => postQuietly('group/cancel', { tag })
export const finishCalls = (tag: string) => postQuietly('group/finish', { tag })
export const quitCalls = (tag: string) => postQuietly('group/quit', { tag })
export const timeoutCalls = (tag: string) => postQuietly('group/timeout', { tag })
export const groupAdd = (tag: string, type: CallCode, member: CallMemberMap, newMember: CallMemberMap) =>
  postVisibly('group/add', { member, newMember, type, tag }, true)
/** Rings a member of a group call again. */
export const groupRecall = (tag: string, type: CallCode, member: CallMemberMap, uid: Id) =>
  postVisibly('group/recall', { tag, member, type, uid }, true)

export const transmitoffers = (offer: SessionDescription) => postQuietly('group/transmit/offer', offer, true)
export const transmitanswers = (answer: SessionDescription) => postQuietly('group/transmit/answer', answer, true)
export const transmitices = (tag: string, uid: Id, content: string) => postQuietly('group/transmit/ice', { uid, tag, content }, true)

/**
 * Tells the other members of a group call whether the user's camera is on. `voiceSwitch` does so for the microphone.
 */
export const cameraSwitch = (tag: string, value: boolean) => postQuietly('group/camera/switch', { tag, value })
export const voiceSwitch = (tag: string, value: boolean) => postQuietly('group/microphone/switch', { tag, value })
/** Mutes all members of a group call until `voiceResume`. Only the user who started the call may do so. */
export const voiceDisable = (tag: string) => postVisibly('group/microphone/disable', { tag })
export const voiceResume = (tag: string) => postVisibly('group/microphone/resume', { tag })
