import type { Member } from './world/groups'
import type { Packet } from './world/messages'
import type { Session } from './world/sessions'
import { ACTION, packetDefinitionOf } from '@/wire/packets'
import { now } from './clock'
import { closeChannelSocket, sendToSession } from './messaging/connections'
import { createRecipientSpecificFields, omitRecipientSpecificFields } from './messaging/groupPackets'
import { nextId } from './messaging/ids'
import { encodeSharedFields } from './messaging/jsonSocket'
import { storePacketForGroup, storePacketForUser } from './messaging/mailboxes'
import { sendInTimeSlices } from './messaging/sendInTimeSlices'
import { ALL_MEMBERS, createRepeatedUpdateThrottle } from './messaging/throttle'
import { membersOf } from './world/groups'
import { sessionsOf } from './world/sessions'

/**
 * A packet for all members of a group. A `receiver` doesn't restrict it to that user: it names the user who made a
 * change, so that their own app displays no badge for it.
 */
export type GroupPacket = Omit<Packet, 'receiver'> & Partial<Pick<Packet, 'receiver'>>

/** Sends packets to the devices of users */
export interface Channel {
  /**
   * Sends a packet to the user's devices, except the one of `from`, and stores it for each until that device has
   * confirmed it. Repeated updates of the same thing are throttled.
   */
  deliver(userId: number, packet: Packet, from?: Readonly<Session>): void
  /**
   * Like `deliver`, but for all members of a group: the packet's `sender` is the group's id. The packet is stored only
   * once.
   */
  deliverToGroup(packet: GroupPacket, from?: Readonly<Session>): void
  /** Sends a packet to the user's connected devices only. It isn't stored, so offline devices never get it. */
  sendTransient(userId: number, packet: Packet): void
  /** Tells a session's device that the user has signed in on another one, named `device`, and closes its connection. */
  signedInElsewhere(session: Readonly<Session>, device: string): void
}

/**
 * Whether a packet is useful only now, such as a typing notice or a call signal: it isn't stored for offline devices.
 */
const isTransient = (packet: Packet) => packetDefinitionOf(packet)?.confirmedBy === 'nobody'

/** Adds an id if there is none. It comes first, so that the packet takes less memory while it is stored. */
const withId = ({ id = nextId(), ...fields }: Packet): Packet => ({ id, ...fields })

function deliverToUser(userId: number, packet: Packet, from?: Readonly<Session>): void {
  const packetWithId = withId(packet)
  if (!isTransient(packet))
    storePacketForUser(userId, packetWithId, from)
  sessionsOf(userId).filter(({ cid }) => cid !== from?.cid).forEach(session => sendToSession(session, packetWithId))
}

function* sendToMembers(members: Readonly<Member>[], packet: Packet, from?: Readonly<Session>): Generator<void> {
  const shared = encodeSharedFields(omitRecipientSpecificFields(packet))
  for (const { uid } of members) {
    const isAuthor = uid === from?.userId
    for (const session of sessionsOf(uid).filter(({ cid }) => !(isAuthor && cid === from.cid)))
      yield sendToSession(session, createRecipientSpecificFields(uid, packet), shared)
  }
}

function deliverToMembers(packet: Packet, from?: Readonly<Session>): void {
  const packetWithId = withId(packet)
  const groupId = Number(packet.sender)
  storePacketForGroup(groupId, packetWithId, from)
  sendInTimeSlices(groupId, sendToMembers(membersOf(groupId), packetWithId, from))
}

const deliverThrottled = createRepeatedUpdateThrottle((userId, packet) => userId === ALL_MEMBERS ? deliverToMembers(packet) : deliverToUser(userId, packet))

export const channel: Channel = {
  deliver: (userId, packet, from) => from ? deliverToUser(userId, packet, from) : deliverThrottled(userId, packet),
  deliverToGroup(groupPacket, from) {
    const packet = { receiver: '', ...groupPacket } as Packet
    from ? deliverToMembers(packet, from) : deliverThrottled(ALL_MEMBERS, packet)
  },
  sendTransient(userId, packet) {
    sessionsOf(userId).forEach(session => sendToSession(session, packet))
  },
  signedInElsewhere(session, device) {
    const uid = String(session.userId)
    sendToSession(session, { action: ACTION.signedInElsewhere, sender: uid, receiver: uid, content: device, timestamp: now() })
    closeChannelSocket(session)
  },
}
