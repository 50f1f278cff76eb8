import type { Mailbox, Waiting } from '../world/mailboxes'
import type { Packet } from '../world/messages'
import type { Session } from '../world/sessions'
import { kindOf, packetIs } from '@/wire/packets'
import { now } from '../clock'
import { rings } from '../world/calls'
import { members, membershipsOf } from '../world/groups'
import { findMailbox, findWaiting, mailboxes, mailboxesOf, positionsOf, waiting, waitingCopies, waitingIn } from '../world/mailboxes'
import { sessionsOf } from '../world/sessions'
import { addGroupPacket, closePositions, confirmGroupPacket, confirmGroupsUntil, confirmPlace, copyPositions, groupBacklog, latestInGroups, startReading, stopReading } from './groupPackets'

/** An installation that rests for so long, or that five others have come after, begins anew when it is used again. */
const RESTS_MS = 30 * 24 * 3600_000
const MOST = 5

/** Which installation of whom */
type Installation = Pick<Session, 'userId' | 'cid'>

function close({ id }: Readonly<Mailbox>): void {
  waitingIn(id).forEach(one => waiting.remove(one.id))
  closePositions(id)
  mailboxes.remove(id)
}

/** After an account has ended nobody confirms its packets. */
export const closeMailboxes = (uid: number): void => mailboxesOf(uid).forEach(close)

/** The mailboxes of the installations that the user has used lately, the last one first */
function openMailboxes(uid: number): Readonly<Mailbox>[] {
  const all = mailboxesOf(uid).sort((one, other) => other.usedAt - one.usedAt || other.id - one.id)
  const signedIn = new Set(sessionsOf(uid).map(({ cid }) => cid))
  const isOpen = ({ cid, usedAt }: Readonly<Mailbox>, at: number) =>
    at === 0 || signedIn.has(cid) || (at < MOST && usedAt > now() - RESTS_MS)
  all.filter((mailbox, at) => !isOpen(mailbox, at)).forEach(close)
  return all.filter(isOpen)
}

/** An installation signs in or out. A new one begins with what the last one hasn't seen. */
export function useMailbox({ userId, cid }: Installation): Readonly<Mailbox> {
  const usedAt = now()
  openMailboxes(userId)
  const own = findMailbox(userId, cid) ?? findMailbox(userId, '')
  if (own)
    return mailboxes.change(own.id, { cid, usedAt })
  const last = openMailboxes(userId).at(0)
  const fresh = mailboxes.add({ uid: userId, cid, usedAt })
  if (last) {
    waitingIn(last.id).forEach(({ packet }) => waiting.add({ mailbox: fresh.id, receiver: userId, packet }))
    copyPositions(last.id, fresh.id)
  }
  return fresh
}

const mailboxOf = (installation: Installation) => findMailbox(installation.userId, installation.cid) ?? useMailbox(installation)

/** A user who has never signed in has a mailbox for the first app that is used. */
function receivingMailboxes(userId: number): Readonly<Mailbox>[] {
  if (!mailboxesOf(userId).length)
    mailboxes.add({ uid: userId, cid: '', usedAt: now() })
  return openMailboxes(userId)
}

/** Keeps a packet until each installation has confirmed it. Not for the one that `from` names. */
export function keep(userId: number, packet: Packet, from?: Installation): void {
  for (const { id, cid } of receivingMailboxes(userId)) {
    if (cid !== from?.cid)
      waiting.add({ mailbox: id, receiver: userId, packet })
  }
}

/** Keeps a packet once for all members of a group. Not for the installation that `from` names. */
export function keepForGroup(groupId: number, packet: Packet, from?: Installation): void {
  const kept = addGroupPacket(groupId, packet)
  if (from)
    confirmPlace(mailboxOf(from).id, kept)
}

/** A new member receives what the group gets from now on. */
export const joinMailboxes = (uid: number, groupId: number): void =>
  receivingMailboxes(uid).forEach(({ id }) => startReading(id, groupId))

export const leaveMailboxes = (uid: number, groupId: number): void =>
  mailboxesOf(uid).forEach(({ id }) => stopReading(id, groupId))

/** Worlds of earlier versions kept a group's packets in each mailbox and knew no positions. */
export function addMissingPositions(): void {
  for (const uid of new Set(members.all().map(member => member.uid))) {
    const boxes = receivingMailboxes(uid)
    const known = new Set(boxes.flatMap(({ id }) => positionsOf(id)).map(({ groupId }) => groupId))
    membershipsOf(uid).filter(({ groupId }) => !known.has(groupId)).forEach(({ groupId }) => boxes.forEach(({ id }) => startReading(id, groupId)))
  }
}

const isInvitation = packetIs('voiceCall', 'videoCall', 'groupVoiceCall', 'groupVideoCall')
const MISSED = { state: 0 }

/** Who comes while it still rings may answer; later it is a call that was missed. */
function asOfNow(one: Readonly<Waiting>): Readonly<Waiting> {
  const { packet } = one
  return isInvitation(packet) && !rings(packet.id!) ? { ...one, packet: { ...packet, ...MISSED } } : one
}

const stillRings = ({ packet }: Readonly<Waiting>) => isInvitation(packet) && rings(packet.id!)

const byPlace = (one: Readonly<Waiting>, other: Readonly<Waiting>) => one.id - other.id

/** So many characters at a time: an answer without end would reach nobody, and hold everybody up. */
const HEAVIEST = 2_000_000
/** Encoded again for each connection, and somebody may connect without pause */
const MAX_URGENT_LENGTH = 100_000

/** How many of the first ones fit into one answer; one always does. */
function fitting(queue: Readonly<Waiting>[], heaviest: number): number {
  let weight = 0
  const heavy = queue.findIndex(({ packet: { content = '', title = '' } }) => (weight += content.length + title.length) > heaviest)
  return heavy < 0 ? queue.length : Math.max(1, heavy)
}

/** A shorter backlog is read in a moment, also on a slow line. */
const LONG = 200
const LATEST = 20

/** What can't wait for a backlog to be read: calls that may still be answered, and before a long one what was said last */
export function urgent(installation: Installation): Packet[] {
  const mailbox = mailboxOf(installation)
  const own = waitingIn(mailbox.id)
  const queue = [...own, ...latestInGroups(mailbox, LONG)].sort(byPlace)
  const newestFirst = queue.length > LONG ? queue.filter(({ packet }) => kindOf(packet)?.to === 'chats').slice(-LATEST).reverse() : []
  const latest = newestFirst.slice(0, fitting(newestFirst, MAX_URGENT_LENGTH)).reverse()
  return [...own.filter(stillRings), ...latest].map(({ packet }) => packet)
}

/** Where a piece of the backlog begins, and how much it may hold */
export interface Piece {
  after: number
  most: number
}

/** What an installation hasn't confirmed, oldest first: all of it, or a piece */
export function handOut(installation: Installation, piece?: Piece): { backlog: Readonly<Waiting>[], more: boolean } {
  const mailbox = mailboxOf(installation)
  const { id, handedOut } = mailbox
  const { after, most } = piece ?? { after: 0, most: Infinity }
  // One more than is handed out tells whether there is more.
  const queue = [...waitingIn(id).filter(one => one.id > after), ...groupBacklog(mailbox, after, most + 1)].sort(byPlace)
  const backlog = queue.slice(0, Math.min(most, fitting(queue, HEAVIEST))).map(asOfNow)
  const last = backlog.at(-1)?.id ?? 0
  if (last !== (handedOut ?? 0))
    mailboxes.change(id, { handedOut: last })
  return { backlog, more: backlog.length < queue.length }
}

export function confirm(installation: Installation, action: string, packetId: number): void {
  const mailbox = mailboxOf(installation)
  findWaiting(mailbox.id, action, packetId).forEach(({ id }) => waiting.remove(id))
  confirmGroupPacket(mailbox, action, packetId)
}

/** Confirms a backlog, up to the place that the app names or else as far as it was handed out. A call that rings is confirmed by its answer. */
export function confirmBacklog(installation: Installation, until?: number): void {
  const { id, handedOut = 0 } = mailboxOf(installation)
  const last = until ?? handedOut
  waitingIn(id).filter(one => one.id <= last && !stillRings(one)).forEach(one => waiting.remove(one.id))
  confirmGroupsUntil(id, last)
}

/** What is taken back, or settled on one device, reaches nobody who hasn't got it yet. */
export function withdraw(messageId: number): void {
  waitingCopies(messageId).forEach(({ id }) => waiting.remove(id))
}
