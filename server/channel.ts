import type { Packet } from './world/messages'
import type { Session } from './world/sessions'
import { ACTION, kindOf } from '@/wire/packets'
import { now } from './clock'
import { nextId } from './messaging/ids'
import { hangUp, send } from './messaging/lines'
import { paced } from './messaging/newest'
import { keep } from './messaging/queues'
import { sessionsOf } from './world/sessions'

/** The way to the devices of a user. */
export interface Channel {
  /** Brings a packet to the user's devices and keeps it for each that was used lately until it has confirmed it. Not to the device that `from` names. */
  deliver(userId: number, packet: Packet, from?: Readonly<Session>): void
  /** Tells the user's devices that are there what is of use at this moment only. Nobody keeps or confirms it. */
  mention(userId: number, packet: Packet): void
  /** Tells the device of this session, and no other, that `device` has taken its place. Kept for nobody. */
  signedInElsewhere(session: Readonly<Session>, device: string): void
}

/** What is of use at this moment only: who is typing, how a call goes on */
const passes = (packet: Packet) => kindOf(packet)?.confirmedBy === 'nobody'

function bring(userId: number, packet: Packet, from?: Readonly<Session>): void {
  const whole = { ...packet, id: packet.id ?? nextId() }
  if (!passes(packet))
    keep(userId, whole, from)
  sessionsOf(userId).filter(({ cid }) => cid !== from?.cid).forEach(session => send(session, whole))
}

const bringFromOthers = paced(bring)

export const channel: Channel = {
  deliver: (userId, packet, from) => from ? bring(userId, packet, from) : bringFromOthers(userId, packet),
  mention(userId, packet) {
    sessionsOf(userId).forEach(session => send(session, packet))
  },
  signedInElsewhere(session, device) {
    const uid = String(session.userId)
    send(session, { action: ACTION.signedInElsewhere, sender: uid, receiver: uid, content: device, timestamp: now() })
    hangUp(session)
  },
}
