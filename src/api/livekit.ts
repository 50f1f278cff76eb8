import type { Id } from '@/common/ids'
import type { MeetingInvitation, MeetingSchedule } from '@/wire/livekit'
import { key, text } from '@/common/schema'
import { meetingRoomInfo } from '@/wire/livekit'
import { ajax } from './client'
import { questionIfContentChanged } from './writes/pendingWrites'

const MEETING = '/livekit/meeting'
/**
 * Sends a command for a meeting in progress, such as muting a member. It is never repeated, because it would be out of
 * date.
 */
const post = (path: string, data: object = {}, params?: Record<string, unknown>, quiet = false) =>
  ajax({ url: `${MEETING}/${path}`, method: 'POST', data, params, isJson: true, needToken: true, quiet })

/**
 * Returned by `createMeet` instead of a number if the user has booked no other meeting, because an earlier attempt
 * without a response may have worked
 */
export const KEPT_EARLIER_MEETING = 'earlier meeting'

/** Creates an instant meeting, or a scheduled one with `booking`, and returns its number. */
export const createMeet = (booking?: MeetingSchedule) => ajax({
  reads: text,
  url: `${MEETING}/create`,
  method: 'POST',
  data: booking ?? {},
  isJson: true,
  needToken: true,
  mayBeEmpty: true,
  makes: booking && {
    what: 'booked meeting',
    async findExisting(earlier) {
      const question = await questionIfContentChanged(earlier)
      return question && { ...question, data: KEPT_EARLIER_MEETING }
    },
  },
})
export const getRoomInfo = (roomTag: string, quiet = false) => ajax({ reads: meetingRoomInfo, url: `${MEETING}/room`, params: { roomTag }, needToken: true, quiet })
/** Fetches the token with which the media client joins the meeting. */
export const getRoomToken = (roomTag: string, callerRetries = false) => ajax({ reads: key, url: `${MEETING}/token`, params: { roomTag }, needToken: true, callerRetries })

export const callMeet = (invitation: MeetingInvitation) => post('ring', invitation)
/** Invites more users during the meeting. */
export const callMeetAgain = (invitation: MeetingInvitation) => post('invite', invitation)
/** Declines a meeting. Errors aren't shown, because the incoming-call page closes anyway. */
export const rejectMeet = (roomTag: string) => post('reject', {}, { roomTag }, true)
export const finishMeet = (roomTag: string) => post('finish', {}, { roomTag })
export const kickOutMeet = (roomTag: string, uid: Id) => post('kick-out', { roomTag, uid })
export const sendMessage = (roomTag: string, content: string) =>
  ajax({ url: `${MEETING}/message`, method: 'POST', data: { roomTag, content }, isJson: true, needToken: true, makes: `message in meeting ${roomTag}` })

/** Turns a member's microphone off. `setMemberMicOn` only asks the member to turn it on. */
export const setMemberMicOff = (roomTag: string, uid: Id) => post('member/audio-off', { roomTag, uid })
export const setMemberMicOn = (roomTag: string, uid: Id) => post('member/audio-on', { roomTag, uid })
export const setMemberCamOff = (roomTag: string, uid: Id) => post('member/camera-off', { roomTag, uid })
export const setMemberCamOn = (roomTag: string, uid: Id) => post('member/camera-on', { roomTag, uid })

/** Mutes everyone except the host. */
export const setMicOff = (roomTag: string) => post('room/mute', {}, { roomTag })
export const setMicOn = (roomTag: string) => ajax({ url: `${MEETING}/room/mute`, method: 'DELETE', params: { roomTag }, isJson: true, needToken: true })
