import type { GroupPosition, Mailbox, UnconfirmedPacket } from '../world/mailboxes'
import type { Packet } from '../world/messages'
import { ACTION } from '@/wire/packets'
import { indexOfFirstIdAbove } from '../world/collection'
import { confirmedAhead, confirmedAheadOf, copiesOfPacket, groupPackets, groupPositions, isConfirmedOutOfOrder, positionsInGroup, positionsOfMailbox, unconfirmedPackets } from '../world/mailboxes'

/**
 * Creates the fields of a group packet that differ between members. `receiver` is the member, unless the packet names
 * the user who made a change. The author's other devices get a message as their own, and only they get its `uuid`.
 */
export function createRecipientSpecificFields(uid: number, { action, extra, receiver, uuid }: Packet): Pick<Packet, 'action' | 'receiver' | 'uuid'> {
  const isOwn = action === ACTION.groupMessage && extra === String(uid)
  return { receiver: receiver || String(uid), ...isOwn ? { action: ACTION.ownGroupMessage, uuid } : { action } }
}

export function omitRecipientSpecificFields({ action, receiver, uuid, ...shared }: Packet): object {
  return shared
}

const addressedTo = (uid: number, packet: Packet) => ({ ...omitRecipientSpecificFields(packet), ...createRecipientSpecificFields(uid, packet) }) as Packet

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
  const next = packets[indexOfFirstIdAbove(packets, confirmedUntil)]
  return !next || next.id > end
}

/**
 * Deletes the group's packets that every mailbox has confirmed, and the subscriptions of former members that have no
 * packets left.
 */
function removeConfirmed(groupId: number): void {
  let until = Infinity
  for (const position of positionsInGroup(groupId)) {
    if (hasConfirmedAll(position))
      removePosition(position)
    else
      until = Math.min(until, position.confirmedUntil)
  }
  const packets = groupPackets(groupId)
  packets.slice(0, indexOfFirstIdAbove(packets, until)).forEach(({ id }) => unconfirmedPackets.remove(id))
}

/** Ends the subscription of a device's mailbox to a group. The mailbox still receives the packets sent before that. */
export function unsubscribeMailboxFromGroup(mailbox: number, groupId: number): void {
  for (const position of positionsOfMailbox(mailbox).filter(one => one.groupId === groupId && one.end === undefined)) {
    if (hasConfirmedAll(groupPositions.change(position.id, { end: latestPacketId(groupId) })))
      removeConfirmed(groupId)
  }
}

/** Deletes all subscriptions of a mailbox. It doesn't receive the packets sent before that either. */
export function deleteSubscriptionsOfMailbox(mailbox: number): void {
  const all = positionsOfMailbox(mailbox)
  all.forEach(removePosition)
  all.forEach(({ groupId }) => removeConfirmed(groupId))
}

export function copyMailboxSubscriptions(from: number, to: number): void {
  for (const { id, ...position } of positionsOfMailbox(from)) {
    const copy = groupPositions.add({ ...position, mailbox: to })
    confirmedAheadOf(id).forEach(({ place }) => confirmedAhead.add({ position: copy.id, place }))
  }
}

export function appendToGroupBacklog(groupId: number, packet: Packet): Readonly<UnconfirmedPacket> {
  removeConfirmed(groupId)
  return unconfirmedPackets.add({ groupId, packet })
}

/** The packets of one group that a mailbox hasn't confirmed, with an id above `after`, oldest first */
function* unconfirmedAfter(position: Readonly<GroupPosition>, after: number): Generator<Readonly<UnconfirmedPacket>> {
  const { id, groupId, confirmedUntil, end = Infinity } = position
  const packets = groupPackets(groupId)
  const hasAhead = confirmedAheadOf(id).length > 0
  for (let at = indexOfFirstIdAbove(packets, Math.max(confirmedUntil, after)); packets[at]?.id <= end; at++) {
    if (!hasAhead || !isConfirmedOutOfOrder(id, packets[at].id))
      yield packets[at]
  }
}

/** Returns the first `maxPerGroup` packets of each group that a device hasn't confirmed, with an id above `after`. */
export function findUnconfirmedGroupPackets({ id, uid }: Readonly<Mailbox>, after: number, maxPerGroup: number): Readonly<UnconfirmedPacket>[] {
  const backlog: Readonly<UnconfirmedPacket>[] = []
  for (const position of positionsOfMailbox(id)) {
    let left = maxPerGroup
    for (const one of unconfirmedAfter(position, after)) {
      if (left-- <= 0)
        break
      backlog.push({ id: one.id, packet: addressedTo(uid, one.packet) })
    }
  }
  return backlog
}

/** Returns the packets that a mailbox hasn't confirmed among the latest `countPerGroup` of each group. */
export function findRecentUnconfirmedGroupPackets({ id, uid }: Readonly<Mailbox>, countPerGroup: number): Readonly<UnconfirmedPacket>[] {
  return positionsOfMailbox(id).flatMap((position) => {
    const before = groupPackets(position.groupId).at(-countPerGroup - 1)?.id ?? 0
    return [...unconfirmedAfter(position, before)].map(one => ({ id: one.id, packet: addressedTo(uid, one.packet) }))
  })
}

/**
 * Marks all packets of a group up to an id as confirmed by a mailbox. Saves that before deleting the single
 * confirmations that it replaces, so that a crash loses none.
 */
function advancePosition(position: Readonly<GroupPosition>, confirmedUntil: number): void {
  if (confirmedUntil <= position.confirmedUntil)
    return
  groupPositions.change(position.id, { confirmedUntil })
  confirmedAheadOf(position.id).filter(({ place }) => place <= confirmedUntil).forEach(({ id }) => confirmedAhead.remove(id))
  if (hasConfirmedAll(position))
    removeConfirmed(position.groupId)
}

/**
 * Returns the id up to which a device has confirmed all packets of a group. All up to `from` are known to be confirmed,
 * and so is the packet with the id `alsoConfirmed`.
 */
function findConfirmedUntil({ id, groupId }: Readonly<GroupPosition>, from: number, alsoConfirmed?: number): number {
  const packets = groupPackets(groupId)
  let until = from
  for (let at = indexOfFirstIdAbove(packets, from); at < packets.length && (packets[at].id === alsoConfirmed || isConfirmedOutOfOrder(id, packets[at].id)); at++)
    until = packets[at].id
  return until
}

const isReceivable = ({ confirmedUntil, end = Infinity }: Readonly<GroupPosition>, packetId: number) => confirmedUntil < packetId && packetId <= end

export function markGroupPacketConfirmed(mailbox: number, { id: packetId, groupId }: Readonly<UnconfirmedPacket>): void {
  for (const position of positionsOfMailbox(mailbox).filter(one => one.groupId === groupId && isReceivable(one, packetId))) {
    const until = findConfirmedUntil(position, position.confirmedUntil, packetId)
    if (until < packetId && !isConfirmedOutOfOrder(position.id, packetId))
      confirmedAhead.add({ position: position.id, place: packetId })
    advancePosition(position, until)
  }
}

export function confirmGroupPacketById({ id, uid }: Readonly<Mailbox>, action: string, packetId: number): void {
  copiesOfPacket(packetId)
    .filter(({ groupId, packet }) => groupId !== undefined && createRecipientSpecificFields(uid, packet).action === action)
    .forEach(one => markGroupPacketConfirmed(id, one))
}

/** Confirms the packets of all groups in a mailbox up to an id. */
export function confirmAllGroupsUntil(mailbox: number, until: number): void {
  for (const position of positionsOfMailbox(mailbox)) {
    const packets = groupPackets(position.groupId)
    const last = packets[indexOfFirstIdAbove(packets, Math.min(until, position.end ?? Infinity)) - 1]?.id ?? 0
    if (last > position.confirmedUntil) {
      advancePosition(position, findConfirmedUntil(position, last))
      removeConfirmed(position.groupId)
    }
  }
}
