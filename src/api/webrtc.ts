import type { AjaxOptions } from './client'
import type { Id } from '@/common/ids'
import type { CallCode, CallMemberMap, Description } from '@/wire/webrtc'
import { ajax } from './client'

const post = (path: string, data: object, isJson: boolean, more: Pick<AjaxOptions, 'quiet' | 'patient' | 'idempotencyKey'>): Promise<unknown> =>
  ajax({ url: `/webrtc/${path}`, method: 'POST', data, isJson, needToken: true, keepalive: !isJson, ...more })

/** The user asked for it and reads why it didn't happen. */
const ask = (path: string, data: object, isJson = false) => post(path, data, isJson, {})
/** The caller retries until the server has it; `idempotencyKey` names the call that is placed. */
const insist = (path: string, data: object, isJson: boolean, idempotencyKey?: string) => post(path, data, isJson, { patient: true, idempotencyKey })
/** Part of a call that goes on or is over: the call itself tells what is to be told. */
const tell = (path: string, data: object, isJson = false) => post(path, data, isJson, { quiet: true })

/** A call between two. `targetId` and `uid` are the other one. */
export const callVoice = (targetId: Id, number: string) => insist('voice', { targetId }, false, number)
export const callVideo = (targetId: Id, number: string) => insist('video', { targetId }, false, number)
export const acceptCall = (targetId: Id) => insist('accept', { targetId }, false)
export const rejectCall = (targetId: Id) => tell('reject', { targetId })
export const busyCall = (targetId: Id) => tell('busy', { targetId })
export const cancelCall = (targetId: Id, isVideo: boolean) => tell('cancel', { targetId, type: isVideo ? 0 : 1 })
export const hangup = (targetId: Id) => tell('hangup', { targetId })
export const transmitoffer = (uid: Id, content: string) => tell('transmit/offer', { uid, content }, true)
export const transmitanswer = (uid: Id, content: string) => tell('transmit/answer', { uid, content }, true)
/** `content`: JSON text of `candidate`, `sdpMLineIndex` and `sdpMid` */
export const transmitice = (uid: Id, content: string) => tell('transmit/ice', { uid, content }, true)

/** A call of several, named by its `tag` */
export const callVoices = (member: CallMemberMap, tag: string) => insist('group/voice', { member, tag }, true, tag)
export const callVideos = (member: CallMemberMap, tag: string) => insist('group/video', { member, tag }, true, tag)
export const acceptCalls = (tag: string, isVideo: boolean) => insist('group/accept', { audio: 1, video: Number(isVideo), tag }, true)
export const rejectCalls = (tag: string) => tell('group/reject', { tag })
export const busyCalls = (tag: string) => tell('group/busy', { tag })
export const cancelCalls = (tag: string) => tell('group/cancel', { tag })
export const finishCalls = (tag: string) => tell('group/finish', { tag })
export const quitCalls = (tag: string) => tell('group/quit', { tag })
export const timeoutCalls = (tag: string) => tell('group/timeout', { tag })
export const groupAdd = (tag: string, type: CallCode, member: CallMemberMap, newMember: CallMemberMap) =>
  ask('group/add', { member, newMember, type, tag }, true)
/** Rings one of the members again. */
export const groupRecall = (tag: string, type: CallCode, member: CallMemberMap, uid: Id) =>
  ask('group/recall', { tag, member, type, uid }, true)

export const transmitoffers = (offer: Description) => tell('group/transmit/offer', offer, true)
export const transmitanswers = (answer: Description) => tell('group/transmit/answer', answer, true)
export const transmitices = (tag: string, uid: Id, content: string) => tell('group/transmit/ice', { uid, tag, content }, true)

/** What the others see of the user's devices */
export const cameraSwitch = (tag: string, value: boolean) => tell('group/camera/switch', { tag, value })
export const voiceSwitch = (tag: string, value: boolean) => tell('group/microphone/switch', { tag, value })
/** The caller closes every microphone, and lets them open again. */
export const voiceDisable = (tag: string) => ask('group/microphone/disable', { tag })
export const voiceResume = (tag: string) => ask('group/microphone/resume', { tag })
