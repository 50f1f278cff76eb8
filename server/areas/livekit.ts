/*
 * Lets users create video meetings, invite others, join, and control them as host. Requests name a
 * meeting by its number, and `getMeeting` or one of its two stricter variants turns that into the
 * stored record or refuses. The record keeps what must last, such as the invited users, the muting
 * and the end; who is present is known only to the messaging side, asked through `isInMeeting`.
 * Participants hear of changes as meeting events, whereas ringing and answers reach users through
 * `channel`, even outside the meeting.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { StoredMeeting } from '../world/meetings'
import type { MeetingRoomInfo } from '@/wire/livekit'
import type { MeetingEvent } from '@/wire/meetingMessages'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { broadcastMeetingMetadata, createMeetingTicket, disconnectEveryoneFromMeeting, disconnectUserFromMeeting, isInMeeting, sendEventToMeeting } from '../messaging/meetings'
import { canMessageUser } from '../messaging/posting'
import { Refusal } from '../refusal'
import { limitLookups } from '../signIn/lookupLimits'
import { createMeetingNumber, findMeetingByNumber, meetings } from '../world/meetings'
import { users } from '../world/people'

const ANSWERED_ELSEWHERE = { joined: ACTION.meetingJoinedElsewhere, rejected: ACTION.meetingRefusedElsewhere }
/** Participants are disconnected after this delay, so that their apps receive the reason first. */
const CLOSE_DELAY_MS = 500

/**
 * Maps each id to a name, as in `{ 7: '安娜' }`. An unknown user keeps the key with an empty name.
 */
const namesOf = (uids: number[]) => Object.fromEntries(uids.map(uid => [uid, users.get(uid)?.name ?? '']))

function toMeetingRoomInfo({ uid, title, description, tag, isMuted, dueTime, invited, createtime }: Readonly<StoredMeeting>): MeetingRoomInfo {
  return { uid, name: users.get(uid)?.name ?? '', title, description, tag, muted: isMuted, dueTime, member: namesOf(invited), createAt: createtime }
}

/**
 * Returns the meeting that the request names; throws when it doesn't exist or has ended. Limits how often users may ask
 * for a meeting that has nothing to do with them, because they could find meetings by trying numbers.
 */
function getMeeting({ actor, fields }: SignedInRequest): Readonly<StoredMeeting> {
  const meeting = findMeetingByNumber(fields.text('roomTag', '').trim())
  // Runs before the refusals below, so that numbers without a meeting count as lookups too. The
  // host, invited users and participants are exempt and can always get back in.
  if (!meeting || !(meeting.uid === actor.id || meeting.invited.includes(actor.id) || isInMeeting(meeting.tag, actor.id)))
    limitLookups(actor.id)
  if (!meeting)
    throw new Refusal('会议不存在')
  if (meeting.hasEnded)
    throw new Refusal('会议已结束')
  return meeting
}

/** Like `getMeeting`, but also throws when the user isn't in the meeting. */
function getJoinedMeeting(request: SignedInRequest): Readonly<StoredMeeting> {
  const meeting = getMeeting(request)
  if (!isInMeeting(meeting.tag, request.actor.id))
    throw new Refusal('您不在该会议中')
  return meeting
}

function getHostedMeeting(request: SignedInRequest): Readonly<StoredMeeting> {
  const meeting = getMeeting(request)
  if (meeting.uid !== request.actor.id)
    throw new Refusal('只有主持人可以操作')
  return meeting
}

/**
 * The ids are the keys of `member`; users whom the actor may not message are dropped silently
 * instead of failing the request.
 */
const getInvitees = ({ actor, fields }: SignedInRequest): number[] => fields.idsInKeys('member').filter(uid => canMessageUser(actor.id, uid))

function ringInvitees({ actor }: SignedInRequest, meeting: Readonly<StoredMeeting>, uids: number[]): void {
  // Merged without duplicates: [3, 5] and [5, 8] give [3, 5, 8]. Being on this list also exempts
  // the invited users from the lookup limit in `getMeeting`.
  meetings.change(meeting.id, { invited: [...new Set([...meeting.invited, ...uids])] })
  for (const uid of uids.filter(uid => !isInMeeting(meeting.tag, uid)))
    channel.deliver(uid, { action: ACTION.meetingRings, sender: String(actor.id), receiver: String(uid), content: meeting.tag, timestamp: now() })
}

function notifyOwnDevices({ actor, session }: SignedInRequest, meeting: Readonly<StoredMeeting>, action: string): void {
  // The host is named as sender, although it's the actor's own answer that is reported to the
  // actor's devices.
  channel.deliver(actor.id, { action, sender: String(meeting.uid), receiver: String(actor.id), content: meeting.tag, timestamp: now() }, session)
}

export function meetingRoutes(route: Routes) {
  route.once.post('/livekit/meeting/create', ({ actor, fields }): string => {
    const [title, description, dueTime] = ['title', 'description', 'dueTime'].map(name => fields.line(name, ''))
    // The app gets the number, not the record's id, and sends it as `roomTag` in later requests.
    return meetings.add({ tag: createMeetingNumber(), uid: actor.id, title, description, dueTime, isMuted: false, hasEnded: false, invited: [], createtime: now() }).tag
  })
  route.get('/livekit/meeting/room', (request): MeetingRoomInfo => toMeetingRoomInfo(getMeeting(request)))
  route.get('/livekit/meeting/token', (request): string => {
    // Throws for an ended meeting, so no ticket is issued for one.
    const meeting = getMeeting(request)
    notifyOwnDevices(request, meeting, ANSWERED_ELSEWHERE.joined)
    return createMeetingTicket(request.session, meeting.tag)
  })

  route.post('/livekit/meeting/ring', (request) => {
    // The arguments are evaluated from left to right, so anyone but the host is refused before the
    // invitees are read.
    ringInvitees(request, getHostedMeeting(request), getInvitees(request))
  })
  route.post('/livekit/meeting/invite', (request) => {
    const meeting = getJoinedMeeting(request)
    const uids = getInvitees(request)
    // Tells the participants who is being invited. The content is itself JSON text, and it also
    // names invitees who are already present, though those aren't rung.
    sendEventToMeeting(meeting.tag, { fromUid: request.actor.id, action: 'INVITE', content: JSON.stringify(namesOf(uids)) })
    ringInvitees(request, meeting, uids)
  })
  route.post('/livekit/meeting/reject', (request) => {
    const meeting = getMeeting(request)
    // A user who declines on one device but has joined on another hasn't declined.
    if (!isInMeeting(meeting.tag, request.actor.id))
      sendEventToMeeting(meeting.tag, { fromUid: request.actor.id, action: 'REJECT' })
    notifyOwnDevices(request, meeting, ANSWERED_ELSEWHERE.rejected)
  })
  route.post('/livekit/meeting/finish', (request) => {
    const { id, tag } = getHostedMeeting(request)
    // Stored first, so that nobody gets a new ticket during the delay before the participants are
    // disconnected.
    meetings.change(id, { hasEnded: true })
    sendEventToMeeting(tag, { fromUid: request.actor.id, action: 'FINISH' })
    setTimeout(disconnectEveryoneFromMeeting, CLOSE_DELAY_MS, tag)
  })
  route.once.post('/livekit/meeting/message', (request) => {
    const content = request.fields.text('content')
    sendEventToMeeting(getJoinedMeeting(request).tag, { fromUid: request.actor.id, action: 'MESSAGE', content })
  })

  route.post('/livekit/meeting/kick-out', (request) => {
    const [{ tag }, uid] = [getHostedMeeting(request), request.fields.number('uid')]
    // The last argument limits the event to the removed participant; the others only notice the
    // departure.
    sendEventToMeeting(tag, { fromUid: request.actor.id, action: 'REMOVE' }, uid)
    setTimeout(disconnectUserFromMeeting, CLOSE_DELAY_MS, tag, uid)
  })
  const deviceRequests: [path: string, action: MeetingEvent['action']][] = [
    ['member/audio-on', 'AUDIO_ON'],
    ['member/audio-off', 'AUDIO_OFF'],
    ['member/camera-on', 'CAMERA_ON'],
    ['member/camera-off', 'CAMERA_OFF'],
  ]
  for (const [path, action] of deviceRequests) {
    // These are requests to one participant's app, and nothing is stored. Muting the whole
    // meeting, below, does change the record.
    route.post(`/livekit/meeting/${path}`, (request) => {
      sendEventToMeeting(getHostedMeeting(request).tag, { fromUid: request.actor.id, action }, request.fields.number('uid'))
    })
  }
  const mute = (isMuted: boolean) => (request: SignedInRequest) => {
    // Stored before it's announced, so that people who enter later get the same state as those
    // present now.
    const { tag } = meetings.change(getHostedMeeting(request).id, { isMuted })
    broadcastMeetingMetadata(tag, { muted: isMuted })
  }
  route.post('/livekit/meeting/room/mute', mute(true))
  route.delete('/livekit/meeting/room/mute', mute(false))
}
