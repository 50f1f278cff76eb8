import type { WebSocket } from 'ws'
import type { Session } from '../world/sessions'
import type { MeetingClientMessage, MeetingEvent, MeetingServerMessage } from '@/wire/meetingMessages'
import { randomBytes } from 'node:crypto'
import { JOINED_ELSEWHERE, MEETING_TIMEOUT_MS } from '@/wire/meetingMessages'
import { findMeeting } from '../world/meetings'
import { users } from '../world/people'
import { sendJson, serveConnection } from './serveConnection'

interface Ticket {
  uid: number
  tag: string
  /** The sign-in that the ticket was issued to; it becomes invalid on sign-out. */
  session: number
}

interface Participant extends Ticket {
  socket: WebSocket
}

/** Unused tickets by token */
const tickets = new Map<string, Ticket>()
const participants = new Set<Participant>()

/** A session may hold several unused tickets, because the response with a ticket can get lost. */
const MAX_UNUSED_TICKETS = 5
const ticketsOf = (session: number) => [...tickets].filter(([, place]) => place.session === session).map(([token]) => token)

export function createMeetingTicket({ id, userId }: Readonly<Session>, tag: string): string {
  ticketsOf(id).slice(0, 1 - MAX_UNUSED_TICKETS).forEach(token => tickets.delete(token))
  const token = randomBytes(24).toString('base64url')
  tickets.set(token, { uid: userId, tag, session: id })
  return token
}

const participantsIn = (tag: string) => [...participants].filter(seat => seat.tag === tag)
export const isInMeeting = (tag: string, uid: number): boolean => participantsIn(tag).some(seat => seat.uid === uid)

const sendTo = ({ socket }: Participant, message: MeetingServerMessage) => sendJson(socket, message)

/** Sends an event to all participants of a meeting, or only to the user `only`. */
export function broadcastToMeeting(tag: string, news: MeetingEvent, only?: number): void {
  participantsIn(tag).filter(({ uid }) => only === undefined || uid === only).forEach(seat => sendTo(seat, { hear: 'news', news }))
}

export function broadcastMeetingMetadata(tag: string, metadata: object): void {
  participantsIn(tag).forEach(seat => sendTo(seat, { hear: 'metadata', metadata: JSON.stringify(metadata) }))
}

const personOf = ({ uid }: Ticket) => ({ id: uid, name: users.get(uid)?.name ?? '' })

function disconnect(seat: Participant, code?: number): void {
  if (participants.delete(seat))
    participantsIn(seat.tag).forEach(other => sendTo(other, { hear: 'left', id: seat.uid }))
  seat.socket.close(code)
}

/** Lets the holder of a ticket into the meeting. A ticket works once, and only until the meeting ends. */
function enterMeeting(socket: WebSocket, token: string): Participant | undefined {
  const place = tickets.get(token)
  tickets.delete(token)
  const meeting = place && findMeeting(place.tag)
  if (!meeting || meeting.hasEnded) {
    socket.close()
    return undefined
  }
  // A user takes part with one device; joining from another replaces it.
  participantsIn(place.tag).filter(({ uid }) => uid === place.uid).forEach(seat => disconnect(seat, JOINED_ELSEWHERE))
  const others = participantsIn(place.tag)
  const seat = { ...place, socket }
  participants.add(seat)
  sendTo(seat, { hear: 'metadata', metadata: JSON.stringify({ muted: meeting.isMuted }) })
  sendTo(seat, { hear: 'entered', people: others.map(personOf) })
  others.forEach(other => sendTo(other, { hear: 'joined', ...personOf(seat) }))
  return seat
}

export function closeMeeting(tag: string): void {
  participantsIn(tag).forEach(seat => disconnect(seat))
}

export function removeFromMeeting(tag: string, uid: number): void {
  participantsIn(tag).filter(seat => seat.uid === uid).forEach(seat => disconnect(seat))
}

/** On sign-out, leaves all meetings and invalidates the session's tickets. */
export function leaveMeetings({ id }: Readonly<Session>): void {
  ticketsOf(id).forEach(token => tickets.delete(token))
  participants.forEach(seat => seat.session === id && disconnect(seat))
}

export function serveMeetingSocket(socket: WebSocket): void {
  let seat: Participant | undefined
  serveConnection<MeetingClientMessage>(socket, MEETING_TIMEOUT_MS, (message) => {
    if (message.say === 'beat')
      sendJson(socket, { hear: 'beat' } satisfies MeetingServerMessage)
    else if (message.say === 'enter' && !seat)
      seat = enterMeeting(socket, String(message.token))
    else if (message.say === 'signal' && seat && participants.has(seat))
      participantsIn(seat.tag).filter(({ uid }) => uid === Number(message.to)).forEach(other => sendTo(other, { hear: 'signal', from: seat!.uid, signal: message.signal }))
    return !!seat
  }, () => seat && disconnect(seat))
}
