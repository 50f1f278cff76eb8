import type { SocketPacket } from '@/wire/packet'
import { deleteOldHandledPackets, findUnhandledPackets, markPacketsHandled, savePacketsToInbox } from '@/data/messages/inbox'
import { DatabaseFull } from '@/db/database'
import { hint_text } from '@/frame/overlays'
import { createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { normalisePacket } from '../connection/normalisePacket'
import { eventQueue, hasSessionEnded, messageQueue } from '../queues'
import { tryToHandlePackets } from './tryToHandlePackets'

/** Received packets are saved in the inbox first and stay there until they have been handled. */

const INITIAL_RETRY_DELAY_MS = 10_000
const MAX_RETRY_DELAY_MS = 300_000

const changesMessages = createPacketMatcher('read', 'recalled', 'groupRead', 'groupRecalled')
/** Whether a packet belongs in `messageQueue`: messages, receipts and recalls don't wait for other events. */
export const canOvertakeEvents = (packet: SocketPacket): boolean =>
  packetDefinitionOf(packet)?.to !== 'events' || changesMessages(packet) || createPacketMatcher('officialMessage')(packet)

/** Whether the backlog hasn't been handled yet. Events that arrive now are newer and must wait. */
let isCatchingUp = false
/** Whether events that arrived during catch-up still have to be handled. Newer events must wait for them. */
let hasDelayedEvents = false

/** From now on, events that arrive are only saved. They are handled after `handleDelayedEventPackets`. */
export function delayEventPackets(): void {
  isCatchingUp = true
  hasDelayedEvents = true
}

export function handleDelayedEventPackets(): void {
  isCatchingUp = false
  retryUnhandledPackets()
}

/** Whether the user has been told that the storage is full; reset once saving works again */
let hasReportedFull = false

export async function persistPackets(packets: SocketPacket[]): Promise<void> {
  try {
    await savePacketsToInbox(packets)
    hasReportedFull = false
  }
  catch (error) {
    if (error instanceof DatabaseFull && !hasReportedFull) {
      hasReportedFull = true
      hint_text('手机存储空间不足，暂时收不到新消息')
    }
    throw error
  }
}

/** Whether a packet has failed and waits for a retry */
let hasFailed = false
let retryDelay = INITIAL_RETRY_DELAY_MS
let retryTimer: ReturnType<typeof setTimeout> | undefined

function scheduleRetry(): void {
  clearTimeout(retryTimer)
  retryTimer = setTimeout(retryUnhandledPackets, retryDelay)
  retryDelay = Math.min(retryDelay * 2, MAX_RETRY_DELAY_MS)
}

/** Handles saved packets, except events that must wait. Returns false if any has failed. */
async function handle(packets: SocketPacket[], laterPackets?: SocketPacket[]): Promise<boolean> {
  const wasDelayed = hasDelayedEvents
  const ready = wasDelayed ? packets.filter(canOvertakeEvents) : packets
  const failed = await tryToHandlePackets(ready, laterPackets)
  hasFailed ||= failed.size > 0
  // Keep receipts and recalls that arrive during catch-up: they may concern messages still in the backlog.
  await markPacketsHandled(ready.filter(packet => !failed.has(packet) && !(wasDelayed && changesMessages(packet))))
  return !failed.size
}

/**
 * Handles packets that have just been received and saved. Retries failed ones later. Messages that `laterPackets`
 * recall are stored as recalled.
 */
export async function handlePacketsOrRetryLater(packets: SocketPacket[], laterPackets: SocketPacket[]): Promise<void> {
  if (!await handle(packets, laterPackets))
    scheduleRetry()
}

/** Handles saved packets in the background that were left by an earlier run, a lost connection or a failure. */
export function retryUnhandledPackets(): void {
  eventQueue(async () => {
    if (hasSessionEnded())
      return
    hasFailed = false
    // Wait for messages that are just being stored: their packets would seem unhandled.
    const unhandledPackets = await messageQueue(findUnhandledPackets)
    hasDelayedEvents = isCatchingUp
    if (await handle(unhandledPackets.map(normalisePacket)))
      retryDelay = INITIAL_RETRY_DELAY_MS
    else
      scheduleRetry()
    if (!isCatchingUp)
      await deleteOldHandledPackets()
  }).catch((error) => {
    console.error('inbox', error)
    if (!hasSessionEnded())
      scheduleRetry()
  })
}

/** Retries receipts that failed because a sent message had no id yet. Call it once the message has its id. */
export function retryEarlyReceipts(): void {
  for (const queue of [messageQueue, eventQueue])
    queue(async () => hasFailed && retryUnhandledPackets())
}
