import type { Stored } from '../world/collection'
import type { Packet } from '../world/messages'
import type { PacketName } from '@/wire/packets'
import { REQUEST_PENDING } from '@/wire/friend'
import { packetDefinitionOf } from '@/wire/packets'
import { defineDelayedJob, now } from '../clock'
import { defineCollection } from '../world/collection'
import { findGroupMember, groups } from '../world/groups'
import { findBlock, findFriendRequestSentBy } from '../world/people'

/** Kinds of packets of which users need only the latest. Each inner list is a topic: its packets replace each other. */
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

/** Used in place of a user's id when a packet goes to all members of a group. No user has this id. */
export const ALL_MEMBERS = 0

/** The latest packet of a throttled topic, held back for at most ten seconds */
interface HeldPacket extends Stored {
  key: string
  userId: number
  packet: Packet
}

const PAUSE_MS = 10_000
/** How many packets of a topic, such as new names, are delivered at once, so that quick corrections aren't delayed */
const MAX_WITHOUT_PAUSE = 3
const heldPackets = defineCollection<HeldPacket>('heldNews')
const heldByKey = heldPackets.index(({ key }) => key)
/**
 * For each of the `TOPICS`, with its sender and receiver: when the current ten seconds began, and how many packets came
 * since then; oldest first
 */
const deliveries = new Map<string, { at: number, times: number }>()

function countAndCheckThrottle(key: string): boolean {
  for (const [one, { at }] of deliveries) {
    if (now() - at < PAUSE_MS)
      break
    deliveries.delete(one)
  }
  const { at, times } = deliveries.get(key) ?? { at: now(), times: 0 }
  deliveries.set(key, { at, times: times + 1 })
  return times >= MAX_WITHOUT_PAUSE
}

/**
 * Whether a held packet still applies. Meanwhile the friend request may have been accepted, its sender blocked, or the
 * group left.
 */
function isStillRelevant({ userId, packet }: Readonly<HeldPacket>): boolean {
  const [from, kind] = [Number(packet.sender), packetDefinitionOf(packet)]
  if (kind?.chat === 'group')
    return userId === ALL_MEMBERS ? !!groups.get(from) : !!findGroupMember(from, userId)
  return kind?.name !== 'friendAsked' || (findFriendRequestSentBy(from, userId)?.state === REQUEST_PENDING && !findBlock(userId, from))
}

/** Forgets how many packets were delivered recently, for all users. Packets that are held back stay so. */
export const resetRepeatedUpdateThrottle = (): void => deliveries.clear()

/**
 * Throttles packets of which only the latest matters, so that nobody can flood a user: three are delivered at once,
 * then one every ten seconds, and always the last one.
 */
export function createRepeatedUpdateThrottle(deliver: (userId: number, packet: Packet) => void): (userId: number, packet: Packet) => void {
  const deliverLater = defineDelayedJob('newestTold', (id: number) => {
    const heldPacket = heldPackets.get(id)!
    heldPackets.remove(id)
    deliveries.delete(heldPacket.key)
    deliveries.set(heldPacket.key, { at: now(), times: Infinity })
    if (isStillRelevant(heldPacket))
      deliver(heldPacket.userId, heldPacket.packet)
  })
  return (userId, packet) => {
    const name = packetDefinitionOf(packet)?.name as PacketName
    const topic = topicOf.get(name)
    const key = `${topic} ${packet.sender} ${userId} ${name === 'memberRenamed' ? packet.content : ''}`
    const [heldPacket] = heldByKey(key)
    // An older packet of the topic is already held: replace it. If the new one were delivered now, the older one would
    // overwrite it later.
    if (heldPacket)
      heldPackets.change(heldPacket.id, { packet })
    else if (topic === undefined || !countAndCheckThrottle(key))
      deliver(userId, packet)
    else
      deliverLater.scheduleAt(deliveries.get(key)!.at + PAUSE_MS, heldPackets.add({ key, userId, packet }).id)
  }
}
