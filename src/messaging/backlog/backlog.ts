import type { Recall } from '@/data/messages/receive'
import type { OfflineMessages } from '@/wire/message'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { pickFieldsFromJson } from '@/common/schema'
import { serverNow, updateServerTimeFromPacket } from '@/common/time/serverTime'
import { chatType, formatChatKey } from '@/data/chats/chatReference'
import { filterUnhandledPackets, findUnhandledPackets, markPacketsHandled } from '@/data/messages/inbox'
import { createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { signOutDisabledAccount } from '../connection/forcedSignOut'
import { hasValidOrNoId, normalisePacket } from '../connection/normalisePacket'
import { featureHandlers, needsNotification, showOrRemoveNotification } from '../featureHandlers'
import { findRecalls, isRecall, matchesRecall } from '../handling/recalls'
import { tryToHandlePackets } from '../handling/tryToHandlePackets'
import { canOvertakeEvents, persistPackets } from '../handling/unhandled'
import { eventQueue, getSessionSignal, hasSessionEnded } from '../queues'
import { sendBacklogConfirmation } from './sendBacklogConfirmation'

/** How many packets are fetched and handled together. Between two batches, an opened chat can read the database. */
export const BACKLOG_BATCH_SIZE = 1000
const MAX_NOTIFICATIONS = 20
const isAccountDisabledNotice = createPacketMatcher('accountDisabled')

/**
 * Whether a packet needn't be handled because it comes from the backlog, such as a typing notice. Most features fetch
 * their current state themselves.
 */
function isOutdated(packet: SocketPacket): boolean {
  const { to, later } = packetDefinitionOf(packet) ?? {}
  if (later === 'missedCall')
    return !sameId(packet.state, 0)
  if (later === 'outcome')
    return !pickFieldsFromJson(packet.content, { text: 'name' })?.text
  return later !== undefined || (to !== 'chats' && to !== 'events')
}

const RING_MS = 60_000

/** Whether the calls feature handles this packet from the backlog: a ringing call or a missed group call */
function isForCallFeature(packet: SocketPacket): boolean {
  const { later } = packetDefinitionOf(packet) ?? {}
  if (later !== 'missedCall' && later !== 'missedGroupCall')
    return false
  return sameId(packet.state, 0) ? later === 'missedGroupCall' : serverNow() - Number(packet.timestamp) < RING_MS
}

const compareByServerTime = (one: SocketPacket, other: SocketPacket): number =>
  Number(one.timestamp ?? 0) - Number(other.timestamp ?? 0) || Number(one.id) - Number(other.id)

/** Merges the lists of a backlog and sorts the packets by server time, so that a recall follows its message. */
function sortPackets(backlog: OfflineMessages): SocketPacket[] {
  const { groupMessageList, ...lists } = backlog
  return [...Object.values(lists), ...groupMessageList ?? []]
    .filter(list => Array.isArray(list))
    .flat()
    .filter(hasValidOrNoId)
    .map(normalisePacket)
    .sort(compareByServerTime)
}

/**
 * Shows system notifications for the latest message of each chat, at most `MAX_NOTIFICATIONS`, and removes those of
 * recalled messages.
 */
function showNotifications(packets: SocketPacket[], recalls: Recall[]): void {
  const latest = new Map<string, SocketPacket>()
  for (const packet of packets.filter(packet => needsNotification(packet) && !matchesRecall(packet, recalls))) {
    const chat = formatChatKey({ type: chatType(packet), id: Number(packet.sender) })
    latest.delete(chat)
    latest.set(chat, packet)
  }
  // A recalled message may still have its notification on the screen: the recall removes it.
  ;[...packets.filter(isRecall), ...[...latest.values()].slice(-MAX_NOTIFICATIONS)].forEach(showOrRemoveNotification)
}

async function handleBatch(packets: SocketPacket[], backlogRecalls: SocketPacket[]): Promise<void> {
  const relevant = packets.filter(packet => !isOutdated(packet))
  const unhandledPackets = (await findUnhandledPackets()).map(normalisePacket)
  // Adds older events that were saved but not handled yet, so that all are handled in the order of server time.
  const olderPackets = unhandledPackets.filter(packet => !canOvertakeEvents(packet) && compareByServerTime(packet, packets.at(-1)!) < 0)
  const pending = (await filterUnhandledPackets([...relevant, ...olderPackets])).sort(compareByServerTime)
  // Recalls from later in the backlog, or received meanwhile, may concern messages of this batch.
  const laterRecalls = [...backlogRecalls, ...unhandledPackets].filter(isRecall)
  showNotifications(pending, findRecalls([...pending, ...laterRecalls]))
  const failed = await tryToHandlePackets(pending, laterRecalls)
  // The server forgets packets once they are confirmed, so failed ones are saved here for a retry.
  await persistPackets([...failed])
  await markPacketsHandled([...new Set([...relevant, ...pending])].filter(packet => !failed.has(packet)))
}

/** Handles a backlog in batches. Resolves before the packets are confirmed to the server, which may take long. */
export async function filterMessage(backlog: OfflineMessages): Promise<void> {
  const packets = sortPackets(backlog)
  if (!packets.length)
    return
  updateServerTimeFromPacket(Number(packets.at(-1)!.timestamp), false)
  const calls = packets.filter(isForCallFeature)
  // Calls are handled first, so that an incoming call rings without delay.
  const callsHandled = Promise.all(calls.map(packet => featureHandlers.checkCall(packet)))
  callsHandled.catch(() => {})
  const recalls = packets.filter(isRecall)
  for (let from = 0; from < packets.length; from += BACKLOG_BATCH_SIZE)
    await eventQueue(async () => hasSessionEnded() ? undefined : handleBatch(packets.slice(from, from + BACKLOG_BATCH_SIZE), recalls))
  await callsHandled
  if (hasSessionEnded())
    return
  // Leaves out calls that still ring: the calls feature confirms them to the server when the ringing ends.
  const packetsToConfirm = packets.filter(packet => !calls.includes(packet) || sameId(packet.state, 0))
  const session = getSessionSignal()
  sendBacklogConfirmation(packetsToConfirm, backlog.until).then(() => {
    // A disabled account is signed out only now, because packets can't be confirmed after signing out.
    if (!session.aborted && packetsToConfirm.some(isAccountDisabledNotice))
      signOutDisabledAccount()
  }).catch(error => console.debug('backlog', error))
}
