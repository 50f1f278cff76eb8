import type { Call, Routes } from '../kernel'
import type { Meeting } from '../world/meetings'
import type { MeetingRoomInfo } from '@/wire/livekit'
import type { RoomNews } from '@/wire/meetingRoom'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { mayWriteTo } from '../messaging/posting'
import { closeRoom, emptySeat, isInRoom, publish, publishMetadata, ticketFor } from '../messaging/rooms'
import { Refusal } from '../refusal'
import { findMeeting, freeNumber, meetings } from '../world/meetings'
import { users } from '../world/people'
import { chargeReceivers } from '../writing'

const SETTLED_ELSEWHERE = { joined: ACTION.meetingJoinedElsewhere, rejected: ACTION.meetingRefusedElsewhere }
/** An attendee who is removed gets a moment to hear of it. */
const LAST_WORDS_MS = 500

const namesOf = (uids: number[]) => Object.fromEntries(uids.map(uid => [uid, users.get(uid)?.name ?? '']))

function infoOf({ uid, title, description, tag, isMuted, dueTime, invited, createtime }: Readonly<Meeting>): MeetingRoomInfo {
  return { uid, name: users.get(uid)?.name ?? '', title, description, tag, muted: isMuted, dueTime, member: namesOf(invited), createAt: createtime }
}

/** The meeting that the request names, as long as it lasts */
function named({ fields }: Call): Readonly<Meeting> {
  const meeting = findMeeting(fields.text('roomTag', '').trim())
  if (!meeting)
    throw new Refusal('会议不存在')
  if (meeting.hasEnded)
    throw new Refusal('会议已结束')
  return meeting
}

/** Only who is in the room has a say in it. */
function attended(call: Call): Readonly<Meeting> {
  const meeting = named(call)
  if (!isInRoom(meeting.tag, call.actor.id))
    throw new Refusal('您不在该会议中')
  return meeting
}

function hosted(call: Call): Readonly<Meeting> {
  const meeting = named(call)
  if (meeting.uid !== call.actor.id)
    throw new Refusal('只有主持人可以操作')
  return meeting
}

function invitees({ actor, fields }: Call): number[] {
  const uids = Object.keys(fields.record('member')).map(Number)
  chargeReceivers(actor.id, uids.length)
  return uids.filter((uid) => {
    try {
      mayWriteTo(actor.id, uid)
      return true
    }
    catch {
      return false
    }
  })
}

function ring({ actor }: Call, meeting: Readonly<Meeting>, uids: number[]): void {
  meetings.change(meeting.id, { invited: [...new Set([...meeting.invited, ...uids])] })
  for (const uid of uids.filter(uid => !isInRoom(meeting.tag, uid)))
    channel.deliver(uid, { action: ACTION.meetingRings, sender: String(actor.id), receiver: String(uid), content: meeting.tag, timestamp: now() })
}

function tellHome({ actor, session }: Call, meeting: Readonly<Meeting>, action: string): void {
  channel.deliver(actor.id, { action, sender: String(meeting.uid), receiver: String(actor.id), content: meeting.tag, timestamp: now() }, session)
}

export function livekit(route: Routes) {
  route.once.post('/livekit/meeting/create', ({ actor, fields }): string => {
    const [title, description, dueTime] = ['title', 'description', 'dueTime'].map(name => fields.line(name, ''))
    return meetings.add({ tag: freeNumber(), uid: actor.id, title, description, dueTime, isMuted: false, hasEnded: false, invited: [], createtime: now() }).tag
  })
  route.get('/livekit/meeting/room', (call): MeetingRoomInfo => infoOf(named(call)))
  route.get('/livekit/meeting/token', (call): string => {
    const meeting = named(call)
    tellHome(call, meeting, SETTLED_ELSEWHERE.joined)
    return ticketFor(call.session, meeting.tag)
  })

  route.post('/livekit/meeting/ring', (call) => {
    ring(call, hosted(call), invitees(call))
  })
  route.post('/livekit/meeting/invite', (call) => {
    const meeting = attended(call)
    const uids = invitees(call)
    publish(meeting.tag, { fromUid: call.actor.id, action: 'INVITE', content: JSON.stringify(namesOf(uids)) })
    ring(call, meeting, uids)
  })
  route.post('/livekit/meeting/reject', (call) => {
    const meeting = named(call)
    // Refusing on one device doesn't count while the user is in the room on another.
    if (!isInRoom(meeting.tag, call.actor.id))
      publish(meeting.tag, { fromUid: call.actor.id, action: 'REJECT' })
    tellHome(call, meeting, SETTLED_ELSEWHERE.rejected)
  })
  route.post('/livekit/meeting/finish', (call) => {
    const { id, tag } = hosted(call)
    meetings.change(id, { hasEnded: true })
    publish(tag, { fromUid: call.actor.id, action: 'FINISH' })
    setTimeout(closeRoom, LAST_WORDS_MS, tag)
  })
  route.once.post('/livekit/meeting/message', (call) => {
    const content = call.fields.text('content')
    publish(attended(call).tag, { fromUid: call.actor.id, action: 'MESSAGE', content })
  })

  route.post('/livekit/meeting/kick-out', (call) => {
    const [{ tag }, uid] = [hosted(call), call.fields.number('uid')]
    publish(tag, { fromUid: call.actor.id, action: 'REMOVE' }, uid)
    setTimeout(emptySeat, LAST_WORDS_MS, tag, uid)
  })
  const asks: [path: string, action: RoomNews['action']][] = [
    ['member/audio-on', 'AUDIO_ON'],
    ['member/audio-off', 'AUDIO_OFF'],
    ['member/camera-on', 'CAMERA_ON'],
    ['member/camera-off', 'CAMERA_OFF'],
  ]
  for (const [path, action] of asks) {
    route.post(`/livekit/meeting/${path}`, (call) => {
      publish(hosted(call).tag, { fromUid: call.actor.id, action }, call.fields.number('uid'))
    })
  }
  const mute = (isMuted: boolean) => (call: Call) => {
    const { tag } = meetings.change(hosted(call).id, { isMuted })
    publishMetadata(tag, { muted: isMuted })
  }
  route.post('/livekit/meeting/room/mute', mute(true))
  route.delete('/livekit/meeting/room/mute', mute(false))
}
