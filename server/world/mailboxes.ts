import type { Stored } from './collection'
import type { Packet } from './messages'
import { defineCollection } from './collection'

/** Keeps the packets for one installation of the app until they are confirmed. */
export interface Mailbox extends Stored {
  uid: number
  /** Id of the installation; empty until the user's first sign-in */
  cid: string
  /** When the installation last signed in or out */
  usedAt: number
  /** Id of the last packet in the backlog that was sent last. The app may confirm that backlog without naming an id. */
  handedOut?: number
}

/**
 * A packet that isn't confirmed yet: in one mailbox, or stored once for all members of a group. An app receives both
 * kinds in the order of their ids.
 */
export interface UnconfirmedPacket extends Stored {
  mailbox?: number
  receiver?: number
  groupId?: number
  packet: Packet
}

/** How far a mailbox has confirmed the packets of a group */
export interface GroupPosition extends Stored {
  mailbox: number
  groupId: number
  /** The mailbox has confirmed all packets of the group up to this id. */
  confirmedUntil: number
  /** For a former member: id of the group's last packet before the user left. Later ones aren't delivered. */
  end?: number
}

/**
 * A group packet that a mailbox has confirmed although an earlier one is still unconfirmed. `position` is the id of the
 * mailbox's `GroupPosition`, `place` the id of the `UnconfirmedPacket`.
 */
export interface ConfirmedAhead extends Stored {
  position: number
  place: number
}

export const mailboxes = defineCollection<Mailbox>('mailboxes')
export const mailboxesOf = mailboxes.index(mailbox => mailbox.uid)
export const findMailbox = (uid: number, cid: string) => mailboxesOf(uid).find(mailbox => mailbox.cid === cid)

export const unconfirmedPackets = defineCollection<UnconfirmedPacket>('waitingPackets')
export const packetsInMailbox = unconfirmedPackets.index(({ mailbox }) => mailbox)
/** All stored copies of a packet, whatever mailbox or group they are in */
export const copiesOfPacket = unconfirmedPackets.index(({ packet }) => packet.id)

export function removePacketFromMailbox(mailbox: number, action: string, packetId: number): void {
  copiesOfPacket(packetId).filter(one => one.mailbox === mailbox && one.packet.action === action).forEach(({ id }) => unconfirmedPackets.remove(id))
}
export const groupPackets = unconfirmedPackets.sortedIndex(({ groupId }) => groupId)

export const groupPositions = defineCollection<GroupPosition>('groupPositions')
export const positionsOfMailbox = groupPositions.index(({ mailbox }) => mailbox)
export const positionsInGroup = groupPositions.index(({ groupId }) => groupId)

export const confirmedAhead = defineCollection<ConfirmedAhead>('confirmedAhead')
export const confirmedAheadOf = confirmedAhead.index(({ position }) => position)
const confirmedAheadByPacket = confirmedAhead.index(({ position, place }) => `${position} ${place}`)
export const isConfirmedOutOfOrder = (position: number, place: number): boolean => confirmedAheadByPacket(`${position} ${place}`).length > 0
