import type { Mailbox, UnconfirmedPacket } from '../world/mailboxes'
import type { Packet } from '../world/messages'
import type { Session } from '../world/sessions'
import { DAY_MS } from '@/common/time/time'
import { createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { now } from '../clock'
import { findRingingInvitations } from '../world/calls'
import { members, membershipsOf } from '../world/groups'
import { copiesOfPacket, findMailbox, mailboxes, mailboxesOf, packetsInMailbox, positionsOfMailbox, removePacketFromMailbox, unconfirmedPackets } from '../world/mailboxes'
import { sessionsOf } from '../world/sessions'
import { appendToGroupBacklog, confirmAllGroupsUntil, confirmGroupPacketById, copyMailboxSubscriptions, deleteSubscriptionsOfMailbox, findRecentUnconfirmedGroupPackets, findUnconfirmedGroupPackets, markGroupPacketConfirmed, subscribeMailboxToGroup, unsubscribeMailboxFromGroup } from './groupPackets'

/**
 * A mailbox is deleted after a year without use, or when five others of the user have been used since. The latest one
 * stays, and so do those of devices that are signed in.
 */
const MAX_IDLE_MS = 365 * DAY_MS
const MAX_MAILBOXES = 5

/** An installation of the app, identified by its `cid`, and the user it belongs to */
type Installation = Pick<Session, 'userId' | 'cid'>

function deleteMailbox({ id }: Readonly<Mailbox>): void {
  packetsInMailbox(id).forEach(one => unconfirmedPackets.remove(one.id))
  deleteSubscriptionsOfMailbox(id)
  mailboxes.remove(id)
}

/** Deletes a user's mailboxes when the account is cancelled: nobody would confirm their packets. */
export const deleteUserMailboxes = (uid: number): void => mailboxesOf(uid).forEach(deleteMailbox)

/** Returns the user's mailboxes that are still in use, latest first, and deletes the others. */
function activeMailboxes(uid: number): Readonly<Mailbox>[] {
  const all = mailboxesOf(uid).sort((one, other) => other.usedAt - one.usedAt || other.id - one.id)
  const signedIn = new Set(sessionsOf(uid).map(({ cid }) => cid))
  const isActive = ({ cid, usedAt }: Readonly<Mailbox>, at: number) =>
    at === 0 || signedIn.has(cid) || (at < MAX_MAILBOXES && usedAt > now() - MAX_IDLE_MS)
  all.filter((mailbox, at) => !isActive(mailbox, at)).forEach(deleteMailbox)
  return all.filter(isActive)
}

/**
 * Returns the installation's mailbox and marks it as used now. A new mailbox starts with the packets that the user's
 * previous installation hasn't confirmed.
 */
export function createOrRenewMailbox({ userId, cid }: Installation): Readonly<Mailbox> {
  const usedAt = now()
  activeMailboxes(userId)
  const existing = findMailbox(userId, cid) ?? findMailbox(userId, '')
  if (existing)
    return mailboxes.change(existing.id, { cid, usedAt })
  const previous = activeMailboxes(userId).at(0)
  const newMailbox = mailboxes.add({ uid: userId, cid, usedAt })
  if (previous) {
    packetsInMailbox(previous.id).forEach(({ packet }) => unconfirmedPackets.add({ mailbox: newMailbox.id, receiver: userId, packet }))
    copyMailboxSubscriptions(previous.id, newMailbox.id)
  }
  return newMailbox
}

const mailboxOf = (installation: Installation) => findMailbox(installation.userId, installation.cid) ?? createOrRenewMailbox(installation)

/**
 * Returns the mailboxes that receive a user's packets. Before the first sign-in, that is a mailbox without an
 * installation. The first app that signs in takes it over.
 */
function receivingMailboxes(userId: number): Readonly<Mailbox>[] {
  if (!mailboxesOf(userId).length)
    mailboxes.add({ uid: userId, cid: '', usedAt: now() })
  return activeMailboxes(userId)
}

/**
 * Stores a packet in each mailbox of the user until it is confirmed. Doesn't send it to connected devices:
 * `channel.deliver` does both. The installation `from` has sent it and doesn't need it.
 */
export function storePacketForUser(userId: number, packet: Packet, from?: Installation): void {
  for (const { id, cid } of receivingMailboxes(userId)) {
    if (cid !== from?.cid)
      unconfirmedPackets.add({ mailbox: id, receiver: userId, packet })
  }
}

/**
 * Stores a packet once for all members of a group. The installation `from` has sent it, which counts as confirming it.
 */
export function storePacketForGroup(groupId: number, packet: Packet, from?: Installation): void {
  const stored = appendToGroupBacklog(groupId, packet)
  if (from)
    markGroupPacketConfirmed(mailboxOf(from).id, stored)
}

/** Makes all mailboxes of a new member receive the group's packets that are sent from now on. */
export const subscribeUserToGroup = (uid: number, groupId: number): void =>
  receivingMailboxes(uid).forEach(({ id }) => subscribeMailboxToGroup(id, groupId))

export const unsubscribeUserFromGroup = (uid: number, groupId: number): void =>
  mailboxesOf(uid).forEach(({ id }) => unsubscribeMailboxFromGroup(id, groupId))

/** Subscribes members to their groups where the stored data of an earlier version lacks that. */
export function backfillGroupSubscriptions(): void {
  for (const uid of new Set(members.all().map(member => member.uid))) {
    const boxes = receivingMailboxes(uid)
    const subscribedGroups = new Set(boxes.flatMap(({ id }) => positionsOfMailbox(id)).map(({ groupId }) => groupId))
    membershipsOf(uid).filter(({ groupId }) => !subscribedGroups.has(groupId)).forEach(({ groupId }) => boxes.forEach(({ id }) => subscribeMailboxToGroup(id, groupId)))
  }
}

const isCallInvitation = createPacketMatcher('voiceCall', 'videoCall', 'groupVoiceCall', 'groupVideoCall')
const MISSED = { state: 0 }

/** Turns invitations to calls that no longer ring into missed calls. Returns all other packets unchanged. */
function markMissedCalls(packets: Readonly<UnconfirmedPacket>[]): Readonly<UnconfirmedPacket>[] {
  const ringing = findRingingInvitations()
  return packets.map(one => isCallInvitation(one.packet) && !ringing.has(one.packet.id!) ? { ...one, packet: { ...one.packet, ...MISSED } } : one)
}

const byId = (one: Readonly<UnconfirmedPacket>, other: Readonly<UnconfirmedPacket>) => one.id - other.id

/**
 * Maximum number of characters in a response with a backlog: a larger one might never arrive, and would block the
 * server.
 */
const MAX_BATCH_LENGTH = 2_000_000
/**
 * Maximum number of characters in the urgent packets of a new connection. Lower than for a backlog, because a client
 * may reconnect all the time, and they are encoded again each time.
 */
const MAX_URGENT_LENGTH = 100_000

/** Returns how many packets fit into a response of `maxLength` characters; at least one. */
function countFittingPackets(queue: Readonly<UnconfirmedPacket>[], maxLength: number): number {
  let length = 0
  const firstTooMany = queue.findIndex(({ packet: { content = '', title = '' } }) => (length += content.length + title.length) > maxLength)
  return firstTooMany < 0 ? queue.length : Math.max(1, firstTooMany)
}

/**
 * Maximum number of unconfirmed packets that are read quickly even over a slow network. With more, a device gets the
 * latest messages first.
 */
const LONG_BACKLOG = 200
const LATEST_COUNT = 20

/**
 * Returns the packets to send right after connecting: ringing calls, and the latest messages if the backlog is long.
 */
export function collectUrgentPackets(installation: Installation): Packet[] {
  const mailbox = mailboxOf(installation)
  const mailboxPackets = packetsInMailbox(mailbox.id)
  const queue = [...mailboxPackets, ...findRecentUnconfirmedGroupPackets(mailbox, LONG_BACKLOG)].sort(byId)
  const newestFirst = queue.length > LONG_BACKLOG ? queue.filter(({ packet }) => packetDefinitionOf(packet)?.to === 'chats').slice(-LATEST_COUNT).reverse() : []
  const latest = newestFirst.slice(0, countFittingPackets(newestFirst, MAX_URGENT_LENGTH)).reverse()
  const ringing = findRingingInvitations()
  return [...mailboxPackets.filter(({ packet }) => ringing.has(packet.id!)), ...latest].map(({ packet }) => packet)
}

/** A batch of the backlog: at most `most` packets with an id above `after` */
export interface BacklogBatch {
  after: number
  most: number
}

/**
 * Returns the packets that an installation hasn't confirmed, oldest first: a batch, or as many as fit into a response.
 * Remembers the last one, up to which `confirmBacklogUntil` then confirms.
 */
export function readBacklogAndRememberEnd(installation: Installation, batch?: BacklogBatch): { backlog: Readonly<UnconfirmedPacket>[], more: boolean } {
  const mailbox = mailboxOf(installation)
  const { id, handedOut } = mailbox
  const { after, most } = batch ?? { after: 0, most: Infinity }
  // Reads one packet more than requested, to know whether there are more.
  const queue = [...packetsInMailbox(id).filter(one => one.id > after), ...findUnconfirmedGroupPackets(mailbox, after, most + 1)].sort(byId)
  const backlog = markMissedCalls(queue.slice(0, Math.min(most, countFittingPackets(queue, MAX_BATCH_LENGTH))))
  const last = backlog.at(-1)?.id ?? 0
  if (last !== (handedOut ?? 0))
    mailboxes.change(id, { handedOut: last })
  return { backlog, more: backlog.length < queue.length }
}

export function confirmPacket(installation: Installation, action: string, packetId: number): void {
  const mailbox = mailboxOf(installation)
  removePacketFromMailbox(mailbox.id, action, packetId)
  confirmGroupPacketById(mailbox, action, packetId)
}

/**
 * Confirms a backlog up to the id that the app names, or else up to the last packet that it was given. Invitations to
 * ringing calls stay unconfirmed, so that an app that reconnects still rings.
 */
export function confirmBacklogUntil(installation: Installation, until?: number): void {
  const { id, handedOut = 0 } = mailboxOf(installation)
  const last = until ?? handedOut
  const ringing = findRingingInvitations()
  packetsInMailbox(id).filter(one => one.id <= last && !ringing.has(one.packet.id!)).forEach(one => unconfirmedPackets.remove(one.id))
  confirmAllGroupsUntil(id, last)
}

/**
 * Removes a recalled message, or the invitation to a call that was answered on another device, from all mailboxes that
 * haven't confirmed it yet.
 */
export function removeUndeliveredMessageCopies(messageId: number): void {
  copiesOfPacket(messageId).forEach(({ id }) => unconfirmedPackets.remove(id))
}
