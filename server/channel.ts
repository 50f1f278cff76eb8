import type { Member } from './world/groups'
import type { Packet } from './world/messages'
import type { Session } from './world/sessions'
import { ACTION, kindOf } from '@/wire/packets'
import { now } from './clock'
import { broadcast } from './messaging/broadcast'
import { ownFields, sharedFields } from './messaging/groupPackets'
import { nextId } from './messaging/ids'
import { hangUp, send } from './messaging/lines'
import { ALL_MEMBERS, paced } from './messaging/newest'
import { keep, keepForGroup } from './messaging/queues'
import { encodeShared } from './messaging/serveLine'
import { membersOf } from './world/groups'
import { sessionsOf } from './world/sessions'

/** Without a `receiver` it is addressed to each member. */
export type GroupPacket = Omit<Packet, 'receiver'> & Partial<Pick<Packet, 'receiver'>>

/** The way to the devices of a user. */
export interface Channel {
  /** Brings a packet to the user's devices and keeps it for each that was used lately until it has confirmed it. Not to the device that `from` names. */
  deliver(userId: number, packet: Packet, from?: Readonly<Session>): void
  /** As `deliver`, to all members of the group that the packet names as its sender. The packet is kept once for all of them. */
  deliverToGroup(packet: GroupPacket, from?: Readonly<Session>): void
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

function* sendToMembers(members: Readonly<Member>[], packet: Packet, from?: Readonly<Session>): Generator<void> {
  const shared = encodeShared(sharedFields(packet))
  for (const { uid } of members) {
    const isAuthor = uid === from?.userId
    for (const session of sessionsOf(uid).filter(({ cid }) => !(isAuthor && cid === from.cid)))
      yield send(session, ownFields(uid, packet), shared)
  }
}

function bringToGroup(packet: Packet, from?: Readonly<Session>): void {
  const whole = { ...packet, id: packet.id ?? nextId() }
  const groupId = Number(packet.sender)
  keepForGroup(groupId, whole, from)
  broadcast(groupId, sendToMembers(membersOf(groupId), whole, from))
}

const bringFromOthers = paced((userId, packet) => userId === ALL_MEMBERS ? bringToGroup(packet) : bring(userId, packet))

export const channel: Channel = {
  deliver: (userId, packet, from) => from ? bring(userId, packet, from) : bringFromOthers(userId, packet),
  deliverToGroup(news, from) {
    const packet = { receiver: '', ...news } as Packet
    from ? bringToGroup(packet, from) : bringFromOthers(ALL_MEMBERS, packet)
  },
  mention(userId, packet) {
    sessionsOf(userId).forEach(session => send(session, packet))
  },
  signedInElsewhere(session, device) {
    const uid = String(session.userId)
    send(session, { action: ACTION.signedInElsewhere, sender: uid, receiver: uid, content: device, timestamp: now() })
    hangUp(session)
  },
}
