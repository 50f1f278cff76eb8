import type { Stored } from './collection'
import type { Packet } from './messages'
import { collection } from './collection'

/** What waits for one installation of a user's app */
export interface Mailbox extends Stored {
  uid: number
  /** The installation; empty as long as the user has none */
  cid: string
  /** When it was last signed in */
  usedAt: number
  /** The last of the backlog that the app has been given */
  handedOut?: number
}

/**
 * An unconfirmed packet: of one mailbox, or of a group, stored once for all members. Ids are places in the one order in
 * which a mailbox gets both.
 */
export interface Waiting extends Stored {
  mailbox?: number
  receiver?: number
  groupId?: number
  packet: Packet
}

/** How much of a group's packets a mailbox has confirmed */
export interface Position extends Stored {
  mailbox: number
  groupId: number
  /** All packets up to this place are confirmed. */
  confirmedUntil: number
  /** The last place for somebody who has left the group */
  end?: number
}

/** A group's packet that a mailbox has confirmed before an earlier one */
export interface ConfirmedAhead extends Stored {
  position: number
  place: number
}

export const mailboxes = collection<Mailbox>('mailboxes')
export const mailboxesOf = mailboxes.index(mailbox => mailbox.uid)
export const findMailbox = (uid: number, cid: string) => mailboxesOf(uid).find(mailbox => mailbox.cid === cid)

export const waiting = collection<Waiting>('waitingPackets')
export const waitingIn = waiting.index(({ mailbox }) => mailbox)
const unconfirmed = waiting.index(({ mailbox, packet }) => `${mailbox} ${packet.action} ${packet.id}`)
export const findWaiting = (mailbox: number, action: string, packetId: number) => unconfirmed(`${mailbox} ${action} ${packetId}`)
/** In every mailbox that still holds it */
export const waitingCopies = waiting.index(({ packet }) => packet.id)
export const groupPackets = waiting.sortedIndex(({ groupId }) => groupId)

export const positions = collection<Position>('groupPositions')
export const positionsOf = positions.index(({ mailbox }) => mailbox)
export const positionsIn = positions.index(({ groupId }) => groupId)

export const confirmedAhead = collection<ConfirmedAhead>('confirmedAhead')
export const aheadOf = confirmedAhead.index(({ position }) => position)
const ahead = confirmedAhead.index(({ position, place }) => `${position} ${place}`)
export const isAhead = (position: number, place: number): boolean => ahead(`${position} ${place}`).length > 0
