import type { Stored } from './collection'
import type { Packet } from './messages'
import { defineCollection } from './collection'

/** The undelivered packets of one installation of the app */
export interface Mailbox extends Stored {
  uid: number
  /** Id of the installation; empty until the user's first sign-in */
  cid: string
  /** When the installation last signed in or out */
  usedAt: number
  /** Id of the last backlog packet that the app has received */
  handedOut?: number
}

/**
 * An unconfirmed packet: in one mailbox, or in a group, stored once for all members. A mailbox receives both kinds in
 * the order of their ids.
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
  /** All packets up to this id are confirmed. */
  confirmedUntil: number
  /** For a former member: the last packet before leaving */
  end?: number
}

/** A group packet that was confirmed before an earlier one; `place` is its id. */
export interface ConfirmedAhead extends Stored {
  position: number
  place: number
}

export const mailboxes = defineCollection<Mailbox>('mailboxes')
export const mailboxesOf = mailboxes.index(mailbox => mailbox.uid)
export const findMailbox = (uid: number, cid: string) => mailboxesOf(uid).find(mailbox => mailbox.cid === cid)

export const unconfirmedPackets = defineCollection<UnconfirmedPacket>('waitingPackets')
export const packetsInMailbox = unconfirmedPackets.index(({ mailbox }) => mailbox)
const unconfirmed = unconfirmedPackets.index(({ mailbox, packet }) => `${mailbox} ${packet.action} ${packet.id}`)
export const findUnconfirmedPackets = (mailbox: number, action: string, packetId: number) => unconfirmed(`${mailbox} ${action} ${packetId}`)
/** The copies of a packet in all mailboxes */
export const copiesOfPacket = unconfirmedPackets.index(({ packet }) => packet.id)
export const groupPackets = unconfirmedPackets.sortedIndex(({ groupId }) => groupId)

export const groupPositions = defineCollection<GroupPosition>('groupPositions')
export const positionsOfMailbox = groupPositions.index(({ mailbox }) => mailbox)
export const positionsInGroup = groupPositions.index(({ groupId }) => groupId)

export const confirmedAhead = defineCollection<ConfirmedAhead>('confirmedAhead')
export const confirmedAheadOf = confirmedAhead.index(({ position }) => position)
const ahead = confirmedAhead.index(({ position, place }) => `${position} ${place}`)
export const isConfirmedOutOfOrder = (position: number, place: number): boolean => ahead(`${position} ${place}`).length > 0
