import type { Packet } from './world/messages'
import type { Session } from './world/sessions'
import { confirmedHere, noAckActions } from '@/messaging/wire'
import { nextId } from './messaging/ids'
import { hangUp, send } from './messaging/lines'
import { keep } from './messaging/queues'
import { sessionsOf } from './world/sessions'

/** The way to the devices of a user. */
export interface Channel {
  /** Brings a packet to the user's devices and keeps it for each until it has confirmed it. Not to the device that `from` names. */
  deliver(userId: number, packet: Packet, from?: Readonly<Session>): void
  /** Tells the device of this session, and no other, that `device` has taken its place. Kept for nobody. */
  signedInElsewhere(session: Readonly<Session>, device: string): void
}

const SIGNED_IN_ELSEWHERE = '999'

/** What is of use at this moment only: who is typing, how a call goes on */
const passes = (action: string) => noAckActions.has(Number(action)) && !confirmedHere.has(Number(action))

export const channel: Channel = {
  deliver(userId, packet, from) {
    const whole = { ...packet, id: packet.id ?? nextId() }
    const isKept = !passes(packet.action)
    const devices = sessionsOf(userId)
    // Messages wait for a phone that is signed out; other devices only hear of what happens while they are signed in.
    const kinds = new Set(['phone', ...devices.map(({ kind }) => kind)] as const)
    for (const kind of kinds) {
      const device = devices.find(session => session.kind === kind)
      if (kind === 'registration' || (from && kind === from.kind))
        continue
      if (isKept)
        keep({ userId, kind }, whole)
      if (device)
        send(device, whole, isKept)
    }
  },
  signedInElsewhere(session, device) {
    const uid = String(session.userId)
    send(session, { action: SIGNED_IN_ELSEWHERE, sender: uid, receiver: uid, content: device, timestamp: Date.now() }, false)
    hangUp(session)
  },
}
