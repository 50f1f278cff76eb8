import type { WebSocket } from 'ws'
import type { Session } from '../world/sessions'
import type { RoomHeard, RoomNews, RoomSaid } from '@/wire/meetingRoom'
import { randomBytes } from 'node:crypto'
import { SEAT_TAKEN, SILENCE_MS } from '@/wire/meetingRoom'
import { findMeeting } from '../world/meetings'
import { users } from '../world/people'
import { say, serveLine } from './serveLine'

interface Place {
  uid: number
  tag: string
  /** The sign-in that it was given to, and ends with */
  session: number
}

interface Seat extends Place {
  socket: WebSocket
}

/** Who may enter which room */
const tokens = new Map<string, Place>()
const seats = new Set<Seat>()

/** So many may lie unused: an answer can get lost. */
const MOST_TICKETS = 5
const ticketsOf = (session: number) => [...tokens].filter(([, place]) => place.session === session).map(([token]) => token)

export function ticketFor({ id, userId }: Readonly<Session>, tag: string): string {
  ticketsOf(id).slice(0, 1 - MOST_TICKETS).forEach(token => tokens.delete(token))
  const token = randomBytes(24).toString('base64url')
  tokens.set(token, { uid: userId, tag, session: id })
  return token
}

const inRoom = (tag: string) => [...seats].filter(seat => seat.tag === tag)
export const isInRoom = (tag: string, uid: number): boolean => inRoom(tag).some(seat => seat.uid === uid)

const tell = ({ socket }: Seat, heard: RoomHeard) => say(socket, heard)

/** Tells everybody in the room, or only one of them. */
export function publish(tag: string, news: RoomNews, only?: number): void {
  inRoom(tag).filter(({ uid }) => only === undefined || uid === only).forEach(seat => tell(seat, { hear: 'news', news }))
}

export function publishMetadata(tag: string, metadata: object): void {
  inRoom(tag).forEach(seat => tell(seat, { hear: 'metadata', metadata: JSON.stringify(metadata) }))
}

const personOf = ({ uid }: Place) => ({ id: uid, name: users.get(uid)?.name ?? '' })

function leave(seat: Seat, code?: number): void {
  if (seats.delete(seat))
    inRoom(seat.tag).forEach(other => tell(other, { hear: 'left', id: seat.uid }))
  seat.socket.close(code)
}

/** A ticket is good for one entrance, as long as the meeting lasts. */
function enter(socket: WebSocket, token: string): Seat | undefined {
  const place = tokens.get(token)
  tokens.delete(token)
  const meeting = place && findMeeting(place.tag)
  if (!meeting || meeting.hasEnded) {
    socket.close()
    return undefined
  }
  // One person sits in a room once; another device takes the seat.
  inRoom(place.tag).filter(({ uid }) => uid === place.uid).forEach(seat => leave(seat, SEAT_TAKEN))
  const others = inRoom(place.tag)
  const seat = { ...place, socket }
  seats.add(seat)
  tell(seat, { hear: 'metadata', metadata: JSON.stringify({ muted: meeting.isMuted }) })
  tell(seat, { hear: 'entered', people: others.map(personOf) })
  others.forEach(other => tell(other, { hear: 'joined', ...personOf(seat) }))
  return seat
}

export function closeRoom(tag: string): void {
  inRoom(tag).forEach(seat => leave(seat))
}

export function emptySeat(tag: string, uid: number): void {
  inRoom(tag).filter(seat => seat.uid === uid).forEach(seat => leave(seat))
}

/** Whoever has signed out hears no more, and comes in nowhere. */
export function leaveMeetings({ id }: Readonly<Session>): void {
  ticketsOf(id).forEach(token => tokens.delete(token))
  seats.forEach(seat => seat.session === id && leave(seat))
}

/** Serves one device that enters a meeting. */
export function serveRoom(socket: WebSocket): void {
  let seat: Seat | undefined
  serveLine<RoomSaid>(socket, SILENCE_MS, (said) => {
    if (said.say === 'beat')
      say(socket, { hear: 'beat' } satisfies RoomHeard)
    else if (said.say === 'enter' && !seat)
      seat = enter(socket, String(said.token))
    else if (said.say === 'signal' && seat && seats.has(seat))
      inRoom(seat.tag).filter(({ uid }) => uid === Number(said.to)).forEach(other => tell(other, { hear: 'signal', from: seat!.uid, signal: said.signal }))
    return !!seat
  }, () => seat && leave(seat))
}
