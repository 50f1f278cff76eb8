import type { Mailbox, Position, Waiting } from '../world/mailboxes'
import type { Packet } from '../world/messages'
import { ACTION } from '@/wire/packets'
import { indexAfter } from '../world/collection'
import { aheadOf, confirmedAhead, groupPackets, isAhead, positions, positionsIn, positionsOf, waiting, waitingCopies } from '../world/mailboxes'

/**
 * The fields of a group's packet that differ from member to member. Without a `receiver` it is addressed to each. An author's
 * other devices get it as the own message; nobody else learns its `uuid`.
 */
export function ownFields(uid: number, { action, extra, receiver, uuid }: Packet): Pick<Packet, 'action' | 'receiver' | 'uuid'> {
  const isOwn = action === ACTION.groupMessage && extra === String(uid)
  return { receiver: receiver || String(uid), ...isOwn ? { action: ACTION.ownGroupMessage, uuid } : { action } }
}

export function sharedFields({ action, receiver, uuid, ...shared }: Packet): object {
  return shared
}

const addressedTo = (uid: number, packet: Packet) => ({ ...sharedFields(packet), ...ownFields(uid, packet) }) as Packet

const latestPlace = (groupId: number) => groupPackets(groupId).at(-1)?.id ?? 0

export const startReading = (mailbox: number, groupId: number): void =>
  void positions.add({ mailbox, groupId, confirmedUntil: latestPlace(groupId) })

function removePosition({ id }: Readonly<Position>): void {
  positions.remove(id)
  aheadOf(id).forEach(one => confirmedAhead.remove(one.id))
}

/** Whether a former member has confirmed everything from before leaving */
function isFinished({ groupId, confirmedUntil, end }: Readonly<Position>): boolean {
  if (end === undefined)
    return false
  const packets = groupPackets(groupId)
  const next = packets[indexAfter(packets, confirmedUntil)]
  return !next || next.id > end
}

/** Removes the packets that every mailbox has confirmed. */
function removeConfirmed(groupId: number): void {
  let until = Infinity
  for (const position of positionsIn(groupId)) {
    if (isFinished(position))
      removePosition(position)
    else
      until = Math.min(until, position.confirmedUntil)
  }
  const packets = groupPackets(groupId)
  packets.slice(0, indexAfter(packets, until)).forEach(({ id }) => waiting.remove(id))
}

/** A member who leaves still receives what the group got before. */
export function stopReading(mailbox: number, groupId: number): void {
  for (const position of positionsOf(mailbox).filter(one => one.groupId === groupId && one.end === undefined)) {
    if (isFinished(positions.change(position.id, { end: latestPlace(groupId) })))
      removeConfirmed(groupId)
  }
}

export function closePositions(mailbox: number): void {
  const all = positionsOf(mailbox)
  all.forEach(removePosition)
  all.forEach(({ groupId }) => removeConfirmed(groupId))
}

export function copyPositions(from: number, to: number): void {
  for (const { id, ...position } of positionsOf(from)) {
    const copy = positions.add({ ...position, mailbox: to })
    aheadOf(id).forEach(({ place }) => confirmedAhead.add({ position: copy.id, place }))
  }
}

export function addGroupPacket(groupId: number, packet: Packet): Readonly<Waiting> {
  removeConfirmed(groupId)
  return waiting.add({ groupId, packet })
}

/** The unconfirmed packets of one group after a place, oldest first */
function* unconfirmedIn(position: Readonly<Position>, after: number): Generator<Readonly<Waiting>> {
  const { id, groupId, confirmedUntil, end = Infinity } = position
  const packets = groupPackets(groupId)
  const hasAhead = aheadOf(id).length > 0
  for (let at = indexAfter(packets, Math.max(confirmedUntil, after)); packets[at]?.id <= end; at++) {
    if (!hasAhead || !isAhead(id, packets[at].id))
      yield packets[at]
  }
}

/** Of each group the first `most` unconfirmed packets after a place */
export function groupBacklog({ id, uid }: Readonly<Mailbox>, after: number, most: number): Readonly<Waiting>[] {
  const found: Readonly<Waiting>[] = []
  for (const position of positionsOf(id)) {
    let left = most
    for (const one of unconfirmedIn(position, after)) {
      if (left-- <= 0)
        break
      found.push({ id: one.id, packet: addressedTo(uid, one.packet) })
    }
  }
  return found
}

/** Of each group what is unconfirmed among its latest packets */
export function latestInGroups({ id, uid }: Readonly<Mailbox>, most: number): Readonly<Waiting>[] {
  return positionsOf(id).flatMap((position) => {
    const before = groupPackets(position.groupId).at(-most - 1)?.id ?? 0
    return [...unconfirmedIn(position, before)].map(one => ({ id: one.id, packet: addressedTo(uid, one.packet) }))
  })
}

/** Moves a position forward. The new one is stored before what it replaces goes. */
function moveTo(position: Readonly<Position>, confirmedUntil: number): void {
  if (confirmedUntil <= position.confirmedUntil)
    return
  positions.change(position.id, { confirmedUntil })
  aheadOf(position.id).filter(({ place }) => place <= confirmedUntil).forEach(({ id }) => confirmedAhead.remove(id))
  if (isFinished(position))
    removeConfirmed(position.groupId)
}

/** The last place up to which all is confirmed when all up to `from` is, and `also` */
function confirmedFrom({ id, groupId }: Readonly<Position>, from: number, also?: number): number {
  const packets = groupPackets(groupId)
  let until = from
  for (let at = indexAfter(packets, from); at < packets.length && (packets[at].id === also || isAhead(id, packets[at].id)); at++)
    until = packets[at].id
  return until
}

const isFor = ({ confirmedUntil, end = Infinity }: Readonly<Position>, place: number) => confirmedUntil < place && place <= end

export function confirmPlace(mailbox: number, { id: place, groupId }: Readonly<Waiting>): void {
  for (const position of positionsOf(mailbox).filter(one => one.groupId === groupId && isFor(one, place))) {
    const until = confirmedFrom(position, position.confirmedUntil, place)
    if (until < place && !isAhead(position.id, place))
      confirmedAhead.add({ position: position.id, place })
    moveTo(position, until)
  }
}

export function confirmGroupPacket({ id, uid }: Readonly<Mailbox>, action: string, packetId: number): void {
  waitingCopies(packetId)
    .filter(({ groupId, packet }) => groupId !== undefined && ownFields(uid, packet).action === action)
    .forEach(one => confirmPlace(id, one))
}

/** Confirms all groups' packets up to a place. */
export function confirmGroupsUntil(mailbox: number, until: number): void {
  for (const position of positionsOf(mailbox)) {
    const packets = groupPackets(position.groupId)
    const last = packets[indexAfter(packets, Math.min(until, position.end ?? Infinity)) - 1]?.id ?? 0
    if (last > position.confirmedUntil) {
      moveTo(position, confirmedFrom(position, last))
      removeConfirmed(position.groupId)
    }
  }
}
