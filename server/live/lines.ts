/*
 * Delivers room events to devices over WebSocket lines and takes in what the devices send.
 * serveLive handles one socket from its bind message to its close: a known token enters the socket
 * in the shared map, while an unknown one gets a refusal and the socket is closed. tell and
 * tellAll read that map to reach the people in a house, and carry uses tell to pass signals on.
 */
import type { WebSocket } from 'ws'
import type { Session } from '../world/sessions'
import type { House, Person } from './house'
import type { EngineHeard, EngineSaid, RoomPresenceMessage } from '@/wire/roomEngine'
import { BOUND, REFUSED } from '@/wire/channel'
import { ROOM_SILENCE_MS } from '@/wire/roomEngine'
import { say, serveLine } from '../messaging/serveLine'
import { sessionOf } from '../world/sessions'
import { houseOf, isOnSeat } from './house'

/** An open line by the token of its device */
const lines = new Map<string, WebSocket>()

export type ToRoom = EngineHeard extends infer Heard ? Heard extends EngineHeard ? Omit<Heard, 'roomId'> : never : never

export function tell({ anchor }: House, { session }: Person, heard: ToRoom): void {
  const line = lines.get(session.tokenHash)
  if (line)
    say(line, { ...heard, roomId: anchor })
}

export function tellAll(house: House, heard: ToRoom, except?: number): void {
  for (const person of house.people.values()) {
    // Compares user ids. Without the third argument nobody is left out, as no uid equals
    // undefined.
    if (person.uid !== except)
      tell(house, person, heard)
  }
}

export const hangUp = ({ tokenHash }: Readonly<Session>): void => lines.get(tokenHash)?.close()

/** Lines of sound and picture begin or end at somebody on a seat; nobody else is called. */
function carry(session: Readonly<Session>, { roomId, to, signal }: Extract<EngineSaid, { say: 'signal' }>): void {
  const house = houseOf(Number(roomId))
  const receiver = house?.people.get(Number(to))
  if (!house || !receiver || house.people.get(session.userId)?.session.tokenHash !== session.tokenHash)
    return
  if (isOnSeat(house, session.userId) || isOnSeat(house, receiver.uid))
    tell(house, receiver, { hear: 'signal', from: session.userId, signal })
}

type Presence = (session: Readonly<Session>, message: RoomPresenceMessage) => void

/** Serves the line of one device to the rooms. Who it is the token says, once and for all. */
export const serveLive = (presence: Presence) => (socket: WebSocket): void => {
  // Set by the first successful bind and not changed afterwards, because the bind branch requires
  // it to be unset. A second bind with another token has no effect.
  let session: Readonly<Session> | undefined
  serveLine<EngineSaid | { say: 'bind', token: string } | { say: 'beat' }>(socket, ROOM_SILENCE_MS, (said) => {
    // Presence messages carry `type` and the others `say`, so this check also narrows the type for
    // the branches below. Presence that arrives before a successful bind is dropped.
    if ('type' in said) {
      if (session)
        presence(session, said)
    }
    else if (said.say === 'beat') {
      say(socket, { beat: true })
    }
    else if (said.say === 'bind' && !session) {
      session = sessionOf(String(said.token))
      say(socket, { key: 'client_bind', code: session ? BOUND : REFUSED })
      if (session)
        lines.set(session.tokenHash, socket)
      else
        socket.close()
    }
    else if (said.say === 'signal' && session) {
      carry(session, said)
    }
    return !!session
  }, () => {
    if (session && lines.get(session.tokenHash) === socket)
      lines.delete(session.tokenHash)
  })
}
