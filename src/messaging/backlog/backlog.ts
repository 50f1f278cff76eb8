import type { Recall } from '@/data/messages/receive'
import type { OfflineMessages } from '@/wire/message'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { readFields } from '@/common/read'
import { heardPacketTime, serverNow } from '@/common/time/serverTime'
import { chatCode, chatType } from '@/data/chats/chatKind'
import { leftPackets, markHandled, unhandled } from '@/data/messages/inbox'
import { kindOf } from '@/wire/packets'
import { handleAll } from '../handling/handleAll'
import { isRecall, isTakenBack, recallsIn } from '../handling/recalls'
import { isAhead, writeDown } from '../handling/unfinished'
import { hasEnded, inOrder } from '../lane'
import { isPacket, readPacket } from '../line/readPacket'
import { hasNotice, notify, relays } from '../relays'
import { confirmBacklog } from './confirmBacklog'

/** So many are stored and shown together: who opens a chat meanwhile doesn't wait for all of them. */
export const PORTION = 1000
const MOST_NOTICES = 20

/** What has lost its use by now. Most of it belongs to parts of the app that ask anew for what they show. */
function isOver(packet: SocketPacket): boolean {
  const { to, later } = kindOf(packet) ?? {}
  if (later === 'missedCall')
    return !sameId(packet.state, 0)
  if (later === 'outcome')
    return !readFields(packet.content, { text: 'name' })?.text
  return later !== undefined || (to !== 'chats' && to !== 'events')
}

const RING_MS = 60_000

/** Calls that still ring, and those of several that were missed, are up to the calls. */
function isForCalls(packet: SocketPacket): boolean {
  const { later } = kindOf(packet) ?? {}
  if (later !== 'missedCall' && later !== 'missedGroupCall')
    return false
  return sameId(packet.state, 0) ? later === 'missedGroupCall' : serverNow() - Number(packet.timestamp) < RING_MS
}

const byServer = (one: SocketPacket, other: SocketPacket): number =>
  Number(one.timestamp ?? 0) - Number(other.timestamp ?? 0) || Number(one.id) - Number(other.id)

/** One stream in the order of the server, so that a recall follows its message and a removal what was written before. */
function inServerOrder(backlog: OfflineMessages): SocketPacket[] {
  const { groupMessageList, ...lists } = backlog
  return [...Object.values(lists), ...groupMessageList ?? []]
    .filter(list => Array.isArray(list))
    .flat()
    .filter(isPacket)
    .map(readPacket)
    .sort(byServer)
}

/** Who isn't looking is told of the latest that was said, of no more chats than fit on a screen. */
function tellOf(packets: SocketPacket[], recalls: Recall[]): void {
  const latest = new Map<string, SocketPacket>()
  for (const packet of packets.filter(packet => hasNotice(packet) && !isTakenBack(packet, recalls))) {
    const chat = chatCode({ type: chatType(packet), id: Number(packet.sender) })
    latest.delete(chat)
    latest.set(chat, packet)
  }
  // The notice of a message may still stand on the phone's screen.
  ;[...packets.filter(isRecall), ...[...latest.values()].slice(-MOST_NOTICES)].forEach(notify)
}

async function takeIn(packets: SocketPacket[], later: SocketPacket[]): Promise<void> {
  const ofUse = packets.filter(packet => !isOver(packet))
  const left = (await leftPackets()).map(readPacket)
  // An event that came over the channel and was confirmed is missing here, though a later one may not be.
  const between = left.filter(packet => !isAhead(packet) && byServer(packet, packets.at(-1)!) < 0)
  const wanted = (await unhandled([...ofUse, ...between])).sort(byServer)
  // What has come in the meantime may take back or read some of these.
  const next = [...later, ...left].filter(isRecall)
  tellOf(wanted, recallsIn([...wanted, ...next]))
  const failed = await handleAll(wanted, next)
  // What failed is tried again later, from here: the server forgets it now.
  await writeDown([...failed])
  await markHandled([...new Set([...ofUse, ...wanted])].filter(packet => !failed.has(packet)))
}

/** Takes a backlog in, portion by portion. Nobody waits for its confirmation, which may take long. */
export async function filterMessage(backlog: OfflineMessages): Promise<void> {
  const packets = inServerOrder(backlog)
  if (!packets.length)
    return
  heardPacketTime(Number(packets.at(-1)!.timestamp), false)
  const calls = packets.filter(isForCalls)
  // Whoever is called doesn't wait for what others have written.
  const rings = Promise.all(calls.map(packet => relays.checkCall(packet)))
  rings.catch(() => {})
  const recalls = packets.filter(isRecall)
  for (let from = 0; from < packets.length; from += PORTION)
    await inOrder(async () => hasEnded() ? undefined : takeIn(packets.slice(from, from + PORTION), recalls))
  await rings
  if (hasEnded())
    return
  // What still rings is confirmed by its answer.
  const rest = packets.filter(packet => !calls.includes(packet) || sameId(packet.state, 0))
  confirmBacklog(rest, backlog.until).catch(error => console.debug('backlog', error))
}
