import type { Recall } from '@/data/messages/receive'
import type { OfflineMessages } from '@/wire/message'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { readFields } from '@/common/schema'
import { serverNow, updateServerTimeFromPacket } from '@/common/time/serverTime'
import { chatType, formatChatKey } from '@/data/chats/chatKind'
import { filterUnhandled, findUnhandledPackets, markHandled } from '@/data/messages/inbox'
import { packetKindOf } from '@/wire/packets'
import { hasValidPacketId, normalisePacket } from '../connection/readPacket'
import { featureHandlers, hasNotification, notifyUser } from '../featureHandlers'
import { handlePackets } from '../handling/handlePackets'
import { findRecalls, isRecall, matchesRecall } from '../handling/recalls'
import { persistPackets, usesMessageQueue } from '../handling/unhandled'
import { eventQueue, hasSessionEnded } from '../queues'
import { confirmBacklog } from './confirmBacklog'

/** Packets that are stored in one transaction. Opening a chat in between doesn't have to wait for the whole backlog. */
export const BACKLOG_BATCH_SIZE = 1000
const MAX_NOTIFICATIONS = 20

/** Whether the packet has become irrelevant, such as a typing notice. Most features fetch their current state themselves. */
function isOutdated(packet: SocketPacket): boolean {
  const { to, later } = packetKindOf(packet) ?? {}
  if (later === 'missedCall')
    return !sameId(packet.state, 0)
  if (later === 'outcome')
    return !readFields(packet.content, { text: 'name' })?.text
  return later !== undefined || (to !== 'chats' && to !== 'events')
}

const RING_MS = 60_000

/** Calls that are still ringing, and missed group calls, are handled by the calls feature. */
function isForCalls(packet: SocketPacket): boolean {
  const { later } = packetKindOf(packet) ?? {}
  if (later !== 'missedCall' && later !== 'missedGroupCall')
    return false
  return sameId(packet.state, 0) ? later === 'missedGroupCall' : serverNow() - Number(packet.timestamp) < RING_MS
}

const compareByServerTime = (one: SocketPacket, other: SocketPacket): number =>
  Number(one.timestamp ?? 0) - Number(other.timestamp ?? 0) || Number(one.id) - Number(other.id)

/** Merges all lists by server time, so that a recall follows its message. */
function sortPackets(backlog: OfflineMessages): SocketPacket[] {
  const { groupMessageList, ...lists } = backlog
  return [...Object.values(lists), ...groupMessageList ?? []]
    .filter(list => Array.isArray(list))
    .flat()
    .filter(hasValidPacketId)
    .map(normalisePacket)
    .sort(compareByServerTime)
}

/** Shows system notifications for the latest message of each chat, at most `MAX_NOTIFICATIONS`. */
function showNotifications(packets: SocketPacket[], recalls: Recall[]): void {
  const latest = new Map<string, SocketPacket>()
  for (const packet of packets.filter(packet => hasNotification(packet) && !matchesRecall(packet, recalls))) {
    const chat = formatChatKey({ type: chatType(packet), id: Number(packet.sender) })
    latest.delete(chat)
    latest.set(chat, packet)
  }
  // A recalled message may still have its notification on the screen.
  ;[...packets.filter(isRecall), ...[...latest.values()].slice(-MAX_NOTIFICATIONS)].forEach(notifyUser)
}

async function handleBatch(packets: SocketPacket[], later: SocketPacket[]): Promise<void> {
  const relevant = packets.filter(packet => !isOutdated(packet))
  const unhandledPackets = (await findUnhandledPackets()).map(normalisePacket)
  // Packets stored earlier but not handled yet are missing in this backlog: handle them in their order, too.
  const olderPackets = unhandledPackets.filter(packet => !usesMessageQueue(packet) && compareByServerTime(packet, packets.at(-1)!) < 0)
  const pending = (await filterUnhandled([...relevant, ...olderPackets])).sort(compareByServerTime)
  // Recalls and read receipts that have arrived in the meantime may concern these packets.
  const next = [...later, ...unhandledPackets].filter(isRecall)
  showNotifications(pending, findRecalls([...pending, ...next]))
  const failed = await handlePackets(pending, next)
  // The server forgets confirmed packets, so failed ones are stored here for a retry.
  await persistPackets([...failed])
  await markHandled([...new Set([...relevant, ...pending])].filter(packet => !failed.has(packet)))
}

/** Stores and handles a backlog in batches. Returns without waiting for the server's confirmation, which may take long. */
export async function filterMessage(backlog: OfflineMessages): Promise<void> {
  const packets = sortPackets(backlog)
  if (!packets.length)
    return
  updateServerTimeFromPacket(Number(packets.at(-1)!.timestamp), false)
  const calls = packets.filter(isForCalls)
  // Calls are handled first, so that an incoming call rings without delay.
  const callsHandled = Promise.all(calls.map(packet => featureHandlers.checkCall(packet)))
  callsHandled.catch(() => {})
  const recalls = packets.filter(isRecall)
  for (let from = 0; from < packets.length; from += BACKLOG_BATCH_SIZE)
    await eventQueue(async () => hasSessionEnded() ? undefined : handleBatch(packets.slice(from, from + BACKLOG_BATCH_SIZE), recalls))
  await callsHandled
  if (hasSessionEnded())
    return
  // A call that is still ringing is confirmed when the user answers or declines it.
  const rest = packets.filter(packet => !calls.includes(packet) || sameId(packet.state, 0))
  confirmBacklog(rest, backlog.until).catch(error => console.debug('backlog', error))
}
