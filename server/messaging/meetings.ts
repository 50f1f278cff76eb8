import type { WebSocket } from 'ws'
import type { Session } from '../world/sessions'
import type { MeetingClientMessage, MeetingEvent, MeetingServerMessage } from '@/wire/meetingMessages'
import { randomBytes } from 'node:crypto'
import { JOINED_ELSEWHERE, MEETING_TIMEOUT_MS } from '@/wire/meetingMessages'
import { findMeetingByNumber } from '../world/meetings'
import { users } from '../world/people'
import { receiveJsonMessages, sendJson } from './jsonSocket'

interface Ticket {
  uid: number
  tag: string
  /** The id of the session that requested this ticket for a meeting. The ticket is valid until that session ends. */
  session: number
}

interface Participant extends Ticket {
  socket: WebSocket
}

/** Tickets for entering a meeting that nobody has used yet, by token */
const tickets = new Map<string, Ticket>()
const participants = new Set<Participant>()

/** A session may hold several unused tickets, because the response with a ticket can get lost. */
const MAX_UNUSED_TICKETS = 5
const ticketsOf = (session: number) => [...tickets].filter(([, ticket]) => ticket.session === session).map(([token]) => token)

export function createMeetingTicket({ id, userId }: Readonly<Session>, tag: string): string {
  ticketsOf(id).slice(0, 1 - MAX_UNUSED_TICKETS).forEach(token => tickets.delete(token))
  const token = randomBytes(24).toString('base64url')
  tickets.set(token, { uid: userId, tag, session: id })
  return token
}

const participantsIn = (tag: string) => [...participants].filter(participant => participant.tag === tag)
export const isInMeeting = (tag: string, uid: number): boolean => participantsIn(tag).some(participant => participant.uid === uid)

const sendTo = ({ socket }: Participant, message: MeetingServerMessage) => sendJson(socket, message)

/** Sends an event to all participants of a meeting, or only to the user `only`. */
export function sendEventToMeeting(tag: string, event: MeetingEvent, only?: number): void {
  participantsIn(tag).filter(({ uid }) => only === undefined || uid === only).forEach(participant => sendTo(participant, { hear: 'news', news: event }))
}

export function broadcastMeetingMetadata(tag: string, metadata: object): void {
  participantsIn(tag).forEach(participant => sendTo(participant, { hear: 'metadata', metadata: JSON.stringify(metadata) }))
}

const personOf = ({ uid }: Ticket) => ({ id: uid, name: users.get(uid)?.name ?? '' })

function disconnect(participant: Participant, code?: number): void {
  if (participants.delete(participant))
    participantsIn(participant.tag).forEach(other => sendTo(other, { hear: 'left', id: participant.uid }))
  participant.socket.close(code)
}

/** Lets the holder of a ticket into the meeting. A ticket works once, and only until the meeting ends. */
function enterMeeting(socket: WebSocket, token: string): Participant | undefined {
  const ticket = tickets.get(token)
  tickets.delete(token)
  const meeting = ticket && findMeetingByNumber(ticket.tag)
  if (!meeting || meeting.hasEnded) {
    socket.close()
    return undefined
  }
  // A user takes part with only one device: joining on another disconnects the first.
  participantsIn(ticket.tag).filter(({ uid }) => uid === ticket.uid).forEach(earlier => disconnect(earlier, JOINED_ELSEWHERE))
  const others = participantsIn(ticket.tag)
  const participant = { ...ticket, socket }
  participants.add(participant)
  sendTo(participant, { hear: 'metadata', metadata: JSON.stringify({ muted: meeting.isMuted }) })
  sendTo(participant, { hear: 'entered', people: others.map(personOf) })
  others.forEach(other => sendTo(other, { hear: 'joined', ...personOf(participant) }))
  return participant
}

export function disconnectEveryoneFromMeeting(tag: string): void {
  participantsIn(tag).forEach(participant => disconnect(participant))
}

export function disconnectUserFromMeeting(tag: string, uid: number): void {
  participantsIn(tag).filter(participant => participant.uid === uid).forEach(participant => disconnect(participant))
}

/** When a session ends, disconnects it from its meetings and invalidates its unused tickets. */
export function disconnectSessionFromMeetings({ id }: Readonly<Session>): void {
  ticketsOf(id).forEach(token => tickets.delete(token))
  participants.forEach(participant => participant.session === id && disconnect(participant))
}

export function serveMeetingSocket(socket: WebSocket): void {
  let participant: Participant | undefined
  receiveJsonMessages<MeetingClientMessage>(socket, MEETING_TIMEOUT_MS, (message) => {
    if (message.say === 'beat')
      sendJson(socket, { hear: 'beat' } satisfies MeetingServerMessage)
    else if (message.say === 'enter' && !participant)
      participant = enterMeeting(socket, String(message.token))
    else if (message.say === 'signal' && participant && participants.has(participant))
      participantsIn(participant.tag).filter(({ uid }) => uid === Number(message.to)).forEach(other => sendTo(other, { hear: 'signal', from: participant!.uid, signal: message.signal }))
    return !!participant
  }, () => participant && disconnect(participant))
}
