/*
 * Keeps the WebSocket of each identified session and sends room events through it. A socket starts
 * anonymous; its bind message looks up the session, and the socket is then registered under the
 * session's token hash. From there on, presence messages go to the handler passed in, and signals
 * go to forwardSignal, which finds the receiver in the room state. Outgoing events resolve the
 * other way: a participant's session gives the token hash, and the hash gives the socket.
 */
import type { WebSocket } from 'ws'
import type { Session } from '../world/sessions'
import type { LiveRoomState, Participant } from './roomState'
import type { LiveClientMessage, LiveServerMessage, RoomPresenceMessage } from '@/wire/roomEngine'
import { BIND_ACCEPTED, BIND_REFUSED } from '@/wire/messageChannel'
import { LIVE_ROOM_TIMEOUT_MS } from '@/wire/roomEngine'
import { receiveJsonMessages, sendJson } from '../messaging/jsonSocket'
import { findSessionByToken } from '../world/sessions'
import { findOrCreateRoomState, isOnSeat } from './roomState'

/** Open connections by the token hash of their session */
const connections = new Map<string, WebSocket>()

/**
 * Omits roomId from each member of the union separately, since a plain Omit over the union would
 * keep only the fields that all members share.
 */
export type RoomEvent = LiveServerMessage extends infer Event ? Event extends LiveServerMessage ? Omit<Event, 'roomId'> : never : never

export function sendEventToParticipantSocket({ anchor }: LiveRoomState, { session }: Participant, event: RoomEvent): void {
  const socket = connections.get(session.tokenHash)
  // A participant without a registered socket misses the event: nothing is queued or sent again.
  if (socket)
    sendJson(socket, { ...event, roomId: anchor })
}

export function sendEventToRoomSockets(room: LiveRoomState, event: RoomEvent, except?: number): void {
  for (const person of room.participants.values()) {
    if (person.uid !== except)
      sendEventToParticipantSocket(room, person, event)
  }
}

export const closeLiveSocket = ({ tokenHash }: Readonly<Session>): void => connections.get(tokenHash)?.close()

/**
 * Forwards a WebRTC signal between two participants. One of them must be on a seat: viewers don't connect to each
 * other.
 */
function forwardSignal(session: Readonly<Session>, { roomId, to, signal }: Extract<LiveClientMessage, { say: 'signal' }>): void {
  const room = findOrCreateRoomState(Number(roomId))
  const receiver = room?.participants.get(Number(to))
  // The sender must be in the room with this same session, so a second device of the user can't
  // signal in place of the one that entered.
  if (!room || !receiver || room.participants.get(session.userId)?.session.tokenHash !== session.tokenHash)
    return
  if (isOnSeat(room, session.userId) || isOnSeat(room, receiver.uid))
    sendEventToParticipantSocket(room, receiver, { hear: 'signal', from: session.userId, signal })
}

type PresenceHandler = (session: Readonly<Session>, message: RoomPresenceMessage) => void

/**
 * Returns the function that serves a device's connection to the live rooms. The token of its first message identifies
 * the user.
 */
export const createLiveSocketHandler = (presence: PresenceHandler) => (socket: WebSocket): void => {
  let session: Readonly<Session> | undefined
  receiveJsonMessages<LiveClientMessage | { say: 'bind', token: string } | { say: 'beat' }>(socket, LIVE_ROOM_TIMEOUT_MS, (message) => {
    if ('type' in message) {
      if (session)
        presence(session, message)
    }
    else if (message.say === 'beat') {
      sendJson(socket, { beat: true })
    }
    else if (message.say === 'bind' && !session) {
      session = findSessionByToken(String(message.token))
      sendJson(socket, { key: 'client_bind', code: session ? BIND_ACCEPTED : BIND_REFUSED })
      if (session)
        connections.set(session.tokenHash, socket)
      else
        socket.close()
    }
    else if (message.say === 'signal' && session) {
      forwardSignal(session, message)
    }
    return !!session
  }, () => {
    // When a device reconnects before its old socket closes, the map already holds the new socket,
    // and this comparison keeps the late close from removing it.
    if (session && connections.get(session.tokenHash) === socket)
      connections.delete(session.tokenHash)
  })
}
