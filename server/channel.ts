import type { Member } from './world/groups'
import type { Packet } from './world/messages'
import type { Session } from './world/sessions'
import { ACTION, packetKindOf } from '@/wire/packets'
import { now } from './clock'
import { closeSocket, sendToSession } from './messaging/connections'
import { recipientFields, sharedFields } from './messaging/groupPackets'
import { nextId } from './messaging/ids'
import { storeGroupPacket, storePacket } from './messaging/mailboxes'
import { sendInTimeSlices } from './messaging/sendInTimeSlices'
import { encodeSharedFields } from './messaging/serveConnection'
import { ALL_MEMBERS, throttleRepeatedPackets } from './messaging/throttle'
import { membersOf } from './world/groups'
import { sessionsOf } from './world/sessions'

/** A packet for all members of a group, or for the `receiver` alone */
export type GroupPacket = Omit<Packet, 'receiver'> & Partial<Pick<Packet, 'receiver'>>

/** Sends packets to the devices of users */
export interface Channel {
  /**
   * Sends a packet to the user's devices, except the one of `from`, and stores it for each until that device has
   * confirmed it.
   */
  deliver(userId: number, packet: Packet, from?: Readonly<Session>): void
  /** Like `deliver`, for all members of the group that is the packet's `sender`. The packet is stored only once. */
  deliverToGroup(packet: GroupPacket, from?: Readonly<Session>): void
  /** Sends a packet to the user's connected devices only. It isn't stored, so offline devices never get it. */
  sendTransient(userId: number, packet: Packet): void
  /** Tells this session's device that `device` has signed in instead, and disconnects it. */
  signedInElsewhere(session: Readonly<Session>, device: string): void
}

/** Typing notices, call signals and the like, which aren't stored for offline devices */
const isTransient = (packet: Packet) => packetKindOf(packet)?.confirmedBy === 'nobody'

function deliverToUser(userId: number, packet: Packet, from?: Readonly<Session>): void {
  const whole = { ...packet, id: packet.id ?? nextId() }
  if (!isTransient(packet))
    storePacket(userId, whole, from)
  sessionsOf(userId).filter(({ cid }) => cid !== from?.cid).forEach(session => sendToSession(session, whole))
}

function* sendToMembers(members: Readonly<Member>[], packet: Packet, from?: Readonly<Session>): Generator<void> {
  const shared = encodeSharedFields(sharedFields(packet))
  for (const { uid } of members) {
    const isAuthor = uid === from?.userId
    for (const session of sessionsOf(uid).filter(({ cid }) => !(isAuthor && cid === from.cid)))
      yield sendToSession(session, recipientFields(uid, packet), shared)
  }
}

function deliverToMembers(packet: Packet, from?: Readonly<Session>): void {
  const whole = { ...packet, id: packet.id ?? nextId() }
  const groupId = Number(packet.sender)
  storeGroupPacket(groupId, whole, from)
  sendInTimeSlices(groupId, sendToMembers(membersOf(groupId), whole, from))
}

const deliverThrottled = throttleRepeatedPackets((userId, packet) => userId === ALL_MEMBERS ? deliverToMembers(packet) : deliverToUser(userId, packet))

export const channel: Channel = {
  deliver: (userId, packet, from) => from ? deliverToUser(userId, packet, from) : deliverThrottled(userId, packet),
  deliverToGroup(news, from) {
    const packet = { receiver: '', ...news } as Packet
    from ? deliverToMembers(packet, from) : deliverThrottled(ALL_MEMBERS, packet)
  },
  sendTransient(userId, packet) {
    sessionsOf(userId).forEach(session => sendToSession(session, packet))
  },
  signedInElsewhere(session, device) {
    const uid = String(session.userId)
    sendToSession(session, { action: ACTION.signedInElsewhere, sender: uid, receiver: uid, content: device, timestamp: now() })
    closeSocket(session)
  },
}
