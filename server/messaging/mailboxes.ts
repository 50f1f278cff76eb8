import type { Mailbox, UnconfirmedPacket } from '../world/mailboxes'
import type { Packet } from '../world/messages'
import type { Session } from '../world/sessions'
import { createPacketMatcher, packetKindOf } from '@/wire/packets'
import { now } from '../clock'
import { isCallRinging } from '../world/calls'
import { members, membershipsOf } from '../world/groups'
import { copiesOfPacket, findMailbox, findUnconfirmedPackets, mailboxes, mailboxesOf, packetsInMailbox, positionsOfMailbox, unconfirmedPackets } from '../world/mailboxes'
import { sessionsOf } from '../world/sessions'
import { addGroupPacket, confirmGroupPacket, confirmGroupPacketsUntil, confirmPacketForMailbox, copyGroupPositions, groupBacklog, latestGroupBacklog, removeGroupPositions, subscribeMailboxToGroup, unsubscribeMailboxFromGroup } from './groupPackets'

/** The mailbox of an installation is deleted after 30 days without use, or when five others have been used since. */
const MAX_IDLE_MS = 30 * 24 * 3600_000
const MAX_MAILBOXES = 5

/** One installation of the app, used by one user */
type Installation = Pick<Session, 'userId' | 'cid'>

function closeMailbox({ id }: Readonly<Mailbox>): void {
  packetsInMailbox(id).forEach(one => unconfirmedPackets.remove(one.id))
  removeGroupPositions(id)
  mailboxes.remove(id)
}

/** Deletes a user's mailboxes when the account is cancelled: nobody would confirm their packets. */
export const closeMailboxes = (uid: number): void => mailboxesOf(uid).forEach(closeMailbox)

/** The user's mailboxes that are still in use, latest first. Deletes the others. */
function activeMailboxes(uid: number): Readonly<Mailbox>[] {
  const all = mailboxesOf(uid).sort((one, other) => other.usedAt - one.usedAt || other.id - one.id)
  const signedIn = new Set(sessionsOf(uid).map(({ cid }) => cid))
  const isOpen = ({ cid, usedAt }: Readonly<Mailbox>, at: number) =>
    at === 0 || signedIn.has(cid) || (at < MAX_MAILBOXES && usedAt > now() - MAX_IDLE_MS)
  all.filter((mailbox, at) => !isOpen(mailbox, at)).forEach(closeMailbox)
  return all.filter(isOpen)
}

/**
 * Returns the installation's mailbox and marks it as used now. A new one starts with what the user's last installation
 * hasn't confirmed.
 */
export function claimMailbox({ userId, cid }: Installation): Readonly<Mailbox> {
  const usedAt = now()
  activeMailboxes(userId)
  const own = findMailbox(userId, cid) ?? findMailbox(userId, '')
  if (own)
    return mailboxes.change(own.id, { cid, usedAt })
  const last = activeMailboxes(userId).at(0)
  const fresh = mailboxes.add({ uid: userId, cid, usedAt })
  if (last) {
    packetsInMailbox(last.id).forEach(({ packet }) => unconfirmedPackets.add({ mailbox: fresh.id, receiver: userId, packet }))
    copyGroupPositions(last.id, fresh.id)
  }
  return fresh
}

const mailboxOf = (installation: Installation) => findMailbox(installation.userId, installation.cid) ?? claimMailbox(installation)

/**
 * The mailboxes that receive a user's packets. Before the first sign-in that is one without an installation, which the
 * first app takes over.
 */
function receivingMailboxes(userId: number): Readonly<Mailbox>[] {
  if (!mailboxesOf(userId).length)
    mailboxes.add({ uid: userId, cid: '', usedAt: now() })
  return activeMailboxes(userId)
}

/** Stores a packet in each mailbox of the user, except the one of `from`, until it is confirmed. */
export function storePacket(userId: number, packet: Packet, from?: Installation): void {
  for (const { id, cid } of receivingMailboxes(userId)) {
    if (cid !== from?.cid)
      unconfirmedPackets.add({ mailbox: id, receiver: userId, packet })
  }
}

/** Stores a packet once for all members of a group. The installation `from` has it already. */
export function storeGroupPacket(groupId: number, packet: Packet, from?: Installation): void {
  const kept = addGroupPacket(groupId, packet)
  if (from)
    confirmPacketForMailbox(mailboxOf(from).id, kept)
}

/** A new member receives only packets sent from now on. */
export const subscribeToGroup = (uid: number, groupId: number): void =>
  receivingMailboxes(uid).forEach(({ id }) => subscribeMailboxToGroup(id, groupId))

export const unsubscribeFromGroup = (uid: number, groupId: number): void =>
  mailboxesOf(uid).forEach(({ id }) => unsubscribeMailboxFromGroup(id, groupId))

/** Adds the group positions that stored data of earlier versions lacks. */
export function addMissingGroupPositions(): void {
  for (const uid of new Set(members.all().map(member => member.uid))) {
    const boxes = receivingMailboxes(uid)
    const groupsWithPosition = new Set(boxes.flatMap(({ id }) => positionsOfMailbox(id)).map(({ groupId }) => groupId))
    membershipsOf(uid).filter(({ groupId }) => !groupsWithPosition.has(groupId)).forEach(({ groupId }) => boxes.forEach(({ id }) => subscribeMailboxToGroup(id, groupId)))
  }
}

const isCallInvitation = createPacketMatcher('voiceCall', 'videoCall', 'groupVoiceCall', 'groupVideoCall')
const MISSED = { state: 0 }

/** Delivers a call that no longer rings as a missed one. */
function markMissedCall(one: Readonly<UnconfirmedPacket>): Readonly<UnconfirmedPacket> {
  const { packet } = one
  return isCallInvitation(packet) && !isCallRinging(packet.id!) ? { ...one, packet: { ...packet, ...MISSED } } : one
}

const isRinging = ({ packet }: Readonly<UnconfirmedPacket>) => isCallInvitation(packet) && isCallRinging(packet.id!)

const byId = (one: Readonly<UnconfirmedPacket>, other: Readonly<UnconfirmedPacket>) => one.id - other.id

/** Maximum number of characters in one response: a larger one might never arrive, and would block the server. */
const MAX_BATCH_LENGTH = 2_000_000
/** Lower for urgent packets: they are encoded again for each connection, and a client may reconnect all the time. */
const MAX_URGENT_LENGTH = 100_000

/** Returns how many packets fit into a response of `maxLength` characters; at least one. */
function countFittingPackets(queue: Readonly<UnconfirmedPacket>[], maxLength: number): number {
  let length = 0
  const firstTooMany = queue.findIndex(({ packet: { content = '', title = '' } }) => (length += content.length + title.length) > maxLength)
  return firstTooMany < 0 ? queue.length : Math.max(1, firstTooMany)
}

/** A backlog up to this length is read quickly even over a slow network. */
const LONG_BACKLOG = 200
const LATEST_COUNT = 20

/** Packets to send right after connecting: ringing calls, and before a long backlog the latest messages */
export function collectUrgentPackets(installation: Installation): Packet[] {
  const mailbox = mailboxOf(installation)
  const own = packetsInMailbox(mailbox.id)
  const queue = [...own, ...latestGroupBacklog(mailbox, LONG_BACKLOG)].sort(byId)
  const newestFirst = queue.length > LONG_BACKLOG ? queue.filter(({ packet }) => packetKindOf(packet)?.to === 'chats').slice(-LATEST_COUNT).reverse() : []
  const latest = newestFirst.slice(0, countFittingPackets(newestFirst, MAX_URGENT_LENGTH)).reverse()
  return [...own.filter(isRinging), ...latest].map(({ packet }) => packet)
}

/** A batch of the backlog: at most `most` packets with an id above `after` */
export interface BacklogBatch {
  after: number
  most: number
}

/** Returns the packets that an installation hasn't confirmed, oldest first: all of them or a batch. */
export function deliverBacklog(installation: Installation, batch?: BacklogBatch): { backlog: Readonly<UnconfirmedPacket>[], more: boolean } {
  const mailbox = mailboxOf(installation)
  const { id, handedOut } = mailbox
  const { after, most } = batch ?? { after: 0, most: Infinity }
  // Reads one packet more than requested, to know whether there are more.
  const queue = [...packetsInMailbox(id).filter(one => one.id > after), ...groupBacklog(mailbox, after, most + 1)].sort(byId)
  const backlog = queue.slice(0, Math.min(most, countFittingPackets(queue, MAX_BATCH_LENGTH))).map(markMissedCall)
  const last = backlog.at(-1)?.id ?? 0
  if (last !== (handedOut ?? 0))
    mailboxes.change(id, { handedOut: last })
  return { backlog, more: backlog.length < queue.length }
}

export function confirmPacket(installation: Installation, action: string, packetId: number): void {
  const mailbox = mailboxOf(installation)
  findUnconfirmedPackets(mailbox.id, action, packetId).forEach(({ id }) => unconfirmedPackets.remove(id))
  confirmGroupPacket(mailbox, action, packetId)
}

/**
 * Confirms a backlog up to the id that the app names, or else as far as it was delivered. A ringing call is confirmed
 * by answering it.
 */
export function confirmBacklog(installation: Installation, until?: number): void {
  const { id, handedOut = 0 } = mailboxOf(installation)
  const last = until ?? handedOut
  packetsInMailbox(id).filter(one => one.id <= last && !isRinging(one)).forEach(one => unconfirmedPackets.remove(one.id))
  confirmGroupPacketsUntil(id, last)
}

/** Removes a recalled message, or a call answered on another device, from the mailboxes that haven't received it yet. */
export function removeUndeliveredCopies(messageId: number): void {
  copiesOfPacket(messageId).forEach(({ id }) => unconfirmedPackets.remove(id))
}
