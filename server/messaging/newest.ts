import type { Stored } from '../world/collection'
import type { Packet } from '../world/messages'
import type { PacketName } from '@/wire/packets'
import { WAITING } from '@/wire/friend'
import { kindOf } from '@/wire/packets'
import { due, now } from '../clock'
import { collection } from '../world/collection'
import { findMember, groups } from '../world/groups'
import { findBlock, findRequest } from '../world/people'

/** News of which only the newest counts; those of one line undo each other. */
const TOPICS: PacketName[][] = [
  ['friendAsked'],
  ['pictureChanged'],
  ['nameChanged'],
  ['mottoChanged'],
  ['blocked', 'unblocked'],
  ['groupRenamed'],
  ['groupAnnounced'],
  ['groupPictureChanged'],
  ['groupMuted', 'groupUnmuted'],
  ['robotsChanged'],
  ['memberRenamed'],
]
const topicOf = new Map(TOPICS.flatMap((names, topic) => names.map(name => [name, topic] as const)))

/** Stands for the members of the group that sends a packet. No user has this id. */
export const ALL_MEMBERS = 0

/** The newest of a topic, until the last one has been out for long enough */
interface Held extends Stored {
  key: string
  userId: number
  packet: Packet
}

const PAUSE_MS = 10_000
/** Nobody waits for what was mended right after it was said. */
const AT_ONCE = 3
const held = collection<Held>('heldNews')
const heldAs = held.index(({ key }) => key)
/** When somebody was told of something, the longest ago first, and how often since */
const told = new Map<string, { at: number, times: number }>()

function isPausing(key: string): boolean {
  for (const [one, { at }] of told) {
    if (now() - at < PAUSE_MS)
      break
    told.delete(one)
  }
  const { at, times } = told.get(key) ?? { at: now(), times: 0 }
  told.set(key, { at, times: times + 1 })
  return times >= AT_ONCE
}

/** Much can happen in ten seconds: the request was accepted, its sender shut out, the group left. */
function isStillMeant({ userId, packet }: Readonly<Held>): boolean {
  const [from, kind] = [Number(packet.sender), kindOf(packet)]
  if (kind?.chat === 'group')
    return userId === ALL_MEMBERS ? !!groups.get(from) : !!findMember(from, userId)
  return kind?.name !== 'friendAsked' || (findRequest(from, userId)?.state === WAITING && !findBlock(userId, from))
}

export const forgetTold = (): void => told.clear()

/**
 * Whoever repeats himself a thousand times holds nobody's messages up: he is heard three times at once, then every ten seconds, and
 * with his last word in any case. `tell` brings it to the user.
 */
export function paced(tell: (userId: number, packet: Packet) => void): (userId: number, packet: Packet) => void {
  const later = due('newestTold', (id: number) => {
    const last = held.get(id)!
    held.remove(id)
    told.delete(last.key)
    told.set(last.key, { at: now(), times: Infinity })
    if (isStillMeant(last))
      tell(last.userId, last.packet)
  })
  return (userId, packet) => {
    const name = kindOf(packet)?.name as PacketName
    const topic = topicOf.get(name)
    const key = `${topic} ${packet.sender} ${userId} ${name === 'memberRenamed' ? packet.content : ''}`
    const [waits] = heldAs(key)
    // The pause may be over, or forgotten by a restart: what waits would come after this one, and undo it.
    if (waits)
      held.change(waits.id, { packet })
    else if (topic === undefined || !isPausing(key))
      tell(userId, packet)
    else
      later.at(told.get(key)!.at + PAUSE_MS, held.add({ key, userId, packet }).id)
  }
}
