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

/** A packet that an installation hasn't confirmed */
export interface Waiting extends Stored {
  mailbox: number
  receiver: number
  packet: Packet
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
