import type { Id } from '@/common/ids'
import type { Booking, Invitation } from '@/wire/livekit'
import { key, text } from '@/common/read'
import { meetingRoomInfo } from '@/wire/livekit'
import { ajax } from './client'
import { askIfChanged } from './writes/pendingWrites'

const MEETING = '/livekit/meeting'
/** What is said to a meeting belongs to its moment. */
const post = (path: string, data: object = {}, params?: Record<string, unknown>, quiet = false) =>
  ajax({ url: `${MEETING}/${path}`, method: 'POST', data, params, isJson: true, needToken: true, quiet })

/** Answers the number of a new meeting: a quick one, or one that is booked. */
export const createMeet = (booking?: Booking) =>
  ajax({ reads: text, url: `${MEETING}/create`, method: 'POST', data: booking ?? {}, isJson: true, needToken: true, mayBeEmpty: true, makes: booking && { what: 'booked meeting', findExisting: askIfChanged } })
export const getRoomInfo = (roomTag: string, quiet = false) => ajax({ reads: meetingRoomInfo, url: `${MEETING}/room`, params: { roomTag }, needToken: true, quiet })
/** With it the media client enters the meeting's room. */
export const getRoomToken = (roomTag: string, patient = false) => ajax({ reads: key, url: `${MEETING}/token`, params: { roomTag }, needToken: true, patient })

export const callMeet = (invitation: Invitation) => post('ring', invitation)
/** Rings those who are wanted later. */
export const callMeetAgain = (invitation: Invitation) => post('invite', invitation)
/** The user leaves the ring page whatever becomes of it. */
export const rejectMeet = (roomTag: string) => post('reject', {}, { roomTag }, true)
export const finishMeet = (roomTag: string) => post('finish', {}, { roomTag })
export const kickOutMeet = (roomTag: string, uid: Id) => post('kick-out', { roomTag, uid })
export const sendMessage = (roomTag: string, content: string) =>
  ajax({ url: `${MEETING}/message`, method: 'POST', data: { roomTag, content }, isJson: true, needToken: true, makes: `message in meeting ${roomTag}` })

/** Off is done; on is a question to the attendee. */
export const setMemberMicOff = (roomTag: string, uid: Id) => post('member/audio-off', { roomTag, uid })
export const setMemberMicOn = (roomTag: string, uid: Id) => post('member/audio-on', { roomTag, uid })
export const setMemberCamOff = (roomTag: string, uid: Id) => post('member/camera-off', { roomTag, uid })
export const setMemberCamOn = (roomTag: string, uid: Id) => post('member/camera-on', { roomTag, uid })

/** Every microphone but the host's */
export const setMicOff = (roomTag: string) => post('room/mute', {}, { roomTag })
export const setMicOn = (roomTag: string) => ajax({ url: `${MEETING}/room/mute`, method: 'DELETE', params: { roomTag }, isJson: true, needToken: true })
