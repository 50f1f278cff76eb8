import type { OfflineMessages } from '@/wire/message'
import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { getOffline, receivedAll } from '@/api/message'
import { readFields } from '@/common/foreign'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { keepPackets, markHandled, unhandled } from '@/data/messages/inbox'
import { clearaction } from '@/data/messages/messages'
import { nextChance } from '@/frame/nextChance'
import { kindOf, packetIs } from '@/wire/packets'
import { acknowledge } from './acknowledge'
import { accountDisabled } from './forcedSignOut'
import { handleAll } from './handleAll'
import { answerTo, hasEnded, inOrder } from './lane'
import { isPacket, readPacket } from './readPacket'
import { isRecall } from './recalls'
import { notify, relays } from './relays'

/** So many packets are confirmed side by side. */
const AT_ONCE = 20
/** A large backlog takes its time on a slow line. */
const LONGEST_ANSWER_MS = 60_000
const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 60_000

/** What has lost its use by now. Most of it belongs to parts of the app that ask anew for what they show. */
function isOver(packet: SocketPacket): boolean {
  const { to, later } = kindOf(packet) ?? {}
  if (later === 'missedCall')
    return !sameId(packet.state, 0)
  if (later === 'outcome')
    return !readFields(packet.content, { text: 'text' })?.text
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

/** One stream in the order of the server, so that a recall follows its message and a removal what was written before. */
function inServerOrder(backlog: OfflineMessages): SocketPacket[] {
  const { groupMessageList, ...lists } = backlog
  return [...Object.values(lists), ...groupMessageList ?? []]
    .filter(list => Array.isArray(list))
    .flat()
    .filter(isPacket)
    .map(readPacket)
    .sort((one, other) => Number(one.timestamp ?? 0) - Number(other.timestamp ?? 0) || Number(one.id) - Number(other.id))
}

async function takeIn(packets: SocketPacket[]): Promise<void> {
  const wanted = await unhandled(packets.filter(packet => !isOver(packet)))
  // The notice of a message may still stand on the phone's screen.
  wanted.filter(isRecall).forEach(notify)
  const failed = await handleAll(wanted)
  await markHandled(wanted.filter(packet => !failed.has(packet)))
  // What failed is tried again later, from here: the server forgets it now.
  await keepPackets([...failed])
  await clearaction()
}

const keyOf = ({ id, action }: SocketPacket) => `${id} ${action}`
/**
 * Packets of backlogs whose confirmation is under way or done. On a slow line they may still come over the channel,
 * even long after it: nothing is left to do for them.
 */
const settled = new Set<string>()
export const isSettled = (packet: SocketPacket): boolean => settled.has(keyOf(packet))

/** Takes a backlog in; nobody waits for its confirmation, which may take long. */
export async function filterMessage(backlog: OfflineMessages): Promise<void> {
  const packets = inServerOrder(backlog)
  if (!packets.length)
    return
  await inOrder(async () => hasEnded() ? undefined : takeIn(packets))
  if (hasEnded())
    return
  const calls = packets.filter(isForCalls)
  await Promise.all(calls.map(relays.checkCall))
  // What still rings is confirmed by its answer.
  const rest = packets.filter(packet => !calls.includes(packet) || sameId(packet.state, 0))
  rest.forEach(packet => settled.add(keyOf(packet)))
  confirmAll(rest, rest.length < packets.length ? undefined : backlog.until).catch(error => console.debug('backlog', error))
}

async function confirmAll(packets: SocketPacket[], until: OfflineMessages['until']): Promise<void> {
  const refused = until === undefined ? await confirmEach(packets) : await confirmWhole(until) ? [] : packets
  if (hasEnded())
    return
  // The server still has them: when they come again, they are confirmed again.
  refused.forEach(packet => settled.delete(keyOf(packet)))
  // The confirmation needs the sign-in that this ends.
  if (packets.some(packetIs('accountDisabled')))
    accountDisabled()
}

/** Asks until there is an answer: one request spares as many as there are packets. Answers whether the server agreed. */
async function confirmWhole(until: number): Promise<boolean> {
  for (let pause = FIRST_PAUSE_MS; !hasEnded(); pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      await answerTo(receivedAll(until), LONGEST_ANSWER_MS)
      return true
    }
    catch (error) {
      if (isRefusal(error))
        return false
    }
    await nextChance(pause)
  }
  return false
}

/** A backlog without a name can't be confirmed as a whole: what has come since then would be lost with it. Answers those that the server refused. */
async function confirmEach(packets: SocketPacket[]): Promise<SocketPacket[]> {
  const refused: SocketPacket[] = []
  for (let from = 0; from < packets.length && !hasEnded(); from += AT_ONCE)
    await Promise.all(packets.slice(from, from + AT_ONCE).map(async packet => await acknowledge(packet) || refused.push(packet)))
  return refused
}

let running: Promise<void> | undefined
let hasRun = false

/** A new sign-in hasn't seen its backlog. */
export function beginCatchingUp(): void {
  hasRun = false
  settled.clear()
}

export const hasCaughtUp = (): boolean => hasRun

async function fetchBacklog(): Promise<void> {
  const { data } = await answerTo(getOffline(), LONGEST_ANSWER_MS)
  if (data)
    await filterMessage(data)
  hasRun = true
}

/** Fetches what arrived while the app was away. Who asks while that is under way waits for the same run. */
export function catchUp(): Promise<void> {
  running ??= fetchBacklog().finally(() => running = undefined)
  return running
}
