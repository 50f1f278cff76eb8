import type { GroupPosition, Mailbox, UnconfirmedPacket } from '../world/mailboxes'
import type { Packet } from '../world/messages'
import { ACTION } from '@/wire/packets'
import { findIndexAfter } from '../world/collection'
import { confirmedAhead, confirmedAheadOf, copiesOfPacket, groupPackets, groupPositions, isConfirmedOutOfOrder, positionsInGroup, positionsOfMailbox, unconfirmedPackets } from '../world/mailboxes'

/**
 * The fields of a group packet that differ between members. Without a `receiver` it goes to every member. The author's
 * other devices get it as an own message; only they get the `uuid`.
 */
export function recipientFields(uid: number, { action, extra, receiver, uuid }: Packet): Pick<Packet, 'action' | 'receiver' | 'uuid'> {
  const isOwn = action === ACTION.groupMessage && extra === String(uid)
  return { receiver: receiver || String(uid), ...isOwn ? { action: ACTION.ownGroupMessage, uuid } : { action } }
}

export function sharedFields({ action, receiver, uuid, ...shared }: Packet): object {
  return shared
}

const addressedTo = (uid: number, packet: Packet) => ({ ...sharedFields(packet), ...recipientFields(uid, packet) }) as Packet

const latestPacketId = (groupId: number) => groupPackets(groupId).at(-1)?.id ?? 0

export const subscribeMailboxToGroup = (mailbox: number, groupId: number): void =>
  void groupPositions.add({ mailbox, groupId, confirmedUntil: latestPacketId(groupId) })

function removePosition({ id }: Readonly<GroupPosition>): void {
  groupPositions.remove(id)
  confirmedAheadOf(id).forEach(one => confirmedAhead.remove(one.id))
}

/** Whether a former member has confirmed all packets from before leaving the group */
function hasConfirmedAll({ groupId, confirmedUntil, end }: Readonly<GroupPosition>): boolean {
  if (end === undefined)
    return false
  const packets = groupPackets(groupId)
  const next = packets[findIndexAfter(packets, confirmedUntil)]
  return !next || next.id > end
}

/** Deletes the group's packets that every mailbox has confirmed. */
function removeConfirmed(groupId: number): void {
  let until = Infinity
  for (const position of positionsInGroup(groupId)) {
    if (hasConfirmedAll(position))
      removePosition(position)
    else
      until = Math.min(until, position.confirmedUntil)
  }
  const packets = groupPackets(groupId)
  packets.slice(0, findIndexAfter(packets, until)).forEach(({ id }) => unconfirmedPackets.remove(id))
}

/** A member who leaves still receives the packets sent before that. */
export function unsubscribeMailboxFromGroup(mailbox: number, groupId: number): void {
  for (const position of positionsOfMailbox(mailbox).filter(one => one.groupId === groupId && one.end === undefined)) {
    if (hasConfirmedAll(groupPositions.change(position.id, { end: latestPacketId(groupId) })))
      removeConfirmed(groupId)
  }
}

export function removeGroupPositions(mailbox: number): void {
  const all = positionsOfMailbox(mailbox)
  all.forEach(removePosition)
  all.forEach(({ groupId }) => removeConfirmed(groupId))
}

export function copyGroupPositions(from: number, to: number): void {
  for (const { id, ...position } of positionsOfMailbox(from)) {
    const copy = groupPositions.add({ ...position, mailbox: to })
    confirmedAheadOf(id).forEach(({ place }) => confirmedAhead.add({ position: copy.id, place }))
  }
}

export function addGroupPacket(groupId: number, packet: Packet): Readonly<UnconfirmedPacket> {
  removeConfirmed(groupId)
  return unconfirmedPackets.add({ groupId, packet })
}

/** The unconfirmed packets of one group with an id above `after`, oldest first */
function* unconfirmedAfter(position: Readonly<GroupPosition>, after: number): Generator<Readonly<UnconfirmedPacket>> {
  const { id, groupId, confirmedUntil, end = Infinity } = position
  const packets = groupPackets(groupId)
  const hasAhead = confirmedAheadOf(id).length > 0
  for (let at = findIndexAfter(packets, Math.max(confirmedUntil, after)); packets[at]?.id <= end; at++) {
    if (!hasAhead || !isConfirmedOutOfOrder(id, packets[at].id))
      yield packets[at]
  }
}

/** For each group, the first `most` unconfirmed packets with an id above `after` */
export function groupBacklog({ id, uid }: Readonly<Mailbox>, after: number, most: number): Readonly<UnconfirmedPacket>[] {
  const found: Readonly<UnconfirmedPacket>[] = []
  for (const position of positionsOfMailbox(id)) {
    let left = most
    for (const one of unconfirmedAfter(position, after)) {
      if (left-- <= 0)
        break
      found.push({ id: one.id, packet: addressedTo(uid, one.packet) })
    }
  }
  return found
}

/** The unconfirmed packets among the latest `most` of each group */
export function latestGroupBacklog({ id, uid }: Readonly<Mailbox>, most: number): Readonly<UnconfirmedPacket>[] {
  return positionsOfMailbox(id).flatMap((position) => {
    const before = groupPackets(position.groupId).at(-most - 1)?.id ?? 0
    return [...unconfirmedAfter(position, before)].map(one => ({ id: one.id, packet: addressedTo(uid, one.packet) }))
  })
}

/** Moves a position forward. Saves it before deleting the single confirmations that it replaces, so that a crash loses none. */
function advancePosition(position: Readonly<GroupPosition>, confirmedUntil: number): void {
  if (confirmedUntil <= position.confirmedUntil)
    return
  groupPositions.change(position.id, { confirmedUntil })
  confirmedAheadOf(position.id).filter(({ place }) => place <= confirmedUntil).forEach(({ id }) => confirmedAhead.remove(id))
  if (hasConfirmedAll(position))
    removeConfirmed(position.groupId)
}

/** The id up to which all packets are confirmed, given that all up to `from` are, and `also` */
function findConfirmedUntil({ id, groupId }: Readonly<GroupPosition>, from: number, also?: number): number {
  const packets = groupPackets(groupId)
  let until = from
  for (let at = findIndexAfter(packets, from); at < packets.length && (packets[at].id === also || isConfirmedOutOfOrder(id, packets[at].id)); at++)
    until = packets[at].id
  return until
}

const isReceivable = ({ confirmedUntil, end = Infinity }: Readonly<GroupPosition>, place: number) => confirmedUntil < place && place <= end

export function confirmPacketForMailbox(mailbox: number, { id: place, groupId }: Readonly<UnconfirmedPacket>): void {
  for (const position of positionsOfMailbox(mailbox).filter(one => one.groupId === groupId && isReceivable(one, place))) {
    const until = findConfirmedUntil(position, position.confirmedUntil, place)
    if (until < place && !isConfirmedOutOfOrder(position.id, place))
      confirmedAhead.add({ position: position.id, place })
    advancePosition(position, until)
  }
}

export function confirmGroupPacket({ id, uid }: Readonly<Mailbox>, action: string, packetId: number): void {
  copiesOfPacket(packetId)
    .filter(({ groupId, packet }) => groupId !== undefined && recipientFields(uid, packet).action === action)
    .forEach(one => confirmPacketForMailbox(id, one))
}

export function confirmGroupPacketsUntil(mailbox: number, until: number): void {
  for (const position of positionsOfMailbox(mailbox)) {
    const packets = groupPackets(position.groupId)
    const last = packets[findIndexAfter(packets, Math.min(until, position.end ?? Infinity)) - 1]?.id ?? 0
    if (last > position.confirmedUntil) {
      advancePosition(position, findConfirmedUntil(position, last))
      removeConfirmed(position.groupId)
    }
  }
}
