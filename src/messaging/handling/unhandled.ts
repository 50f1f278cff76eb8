import type { SocketPacket } from '@/wire/packet'
import { cleanUpInbox, findUnhandledPackets, markHandled, savePackets } from '@/data/messages/inbox'
import { DatabaseFull } from '@/db/database'
import { hint_text } from '@/frame/overlays'
import { createPacketMatcher, packetKindOf } from '@/wire/packets'
import { normalisePacket } from '../connection/readPacket'
import { eventQueue, hasSessionEnded, messageQueue } from '../queues'
import { handlePackets } from './handlePackets'

/** Received packets are persisted first and stay in the inbox until they have been handled. */

const INITIAL_RETRY_DELAY_MS = 10_000
const MAX_RETRY_DELAY_MS = 300_000

const changesMessages = createPacketMatcher('read', 'recalled', 'groupRead', 'groupRecalled')
/** Messages, receipts and recalls have their own queue, so that they don't wait for other events. */
export const usesMessageQueue = (packet: SocketPacket): boolean =>
  packetKindOf(packet)?.to !== 'events' || changesMessages(packet) || createPacketMatcher('officialMessage')(packet)

/** The backlog hasn't been handled yet. Events that arrive now are newer and must wait. */
let isCatchingUp = false
/** Events that arrived during catch-up still have to be handled, before any newer ones. */
let hasDelayedEvents = false

export function markCatchingUp(): void {
  isCatchingUp = true
  hasDelayedEvents = true
}

export function finishCatchingUp(): void {
  isCatchingUp = false
  retryUnhandled()
}

/** Whether the user has been told that the storage is full; reset once saving works again */
let hasReportedFull = false

export async function persistPackets(packets: SocketPacket[]): Promise<void> {
  try {
    await savePackets(packets)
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
  retryTimer = setTimeout(retryUnhandled, retryDelay)
  retryDelay = Math.min(retryDelay * 2, MAX_RETRY_DELAY_MS)
}

/** Handles persisted packets. Returns false if any has to be retried. */
async function handle(packets: SocketPacket[], next?: SocketPacket[]): Promise<boolean> {
  const wasDelayed = hasDelayedEvents
  const ready = wasDelayed ? packets.filter(usesMessageQueue) : packets
  const failed = await handlePackets(ready, next)
  hasFailed ||= failed.size > 0
  // Receipts and recalls may concern messages still in the backlog, so they are applied again afterwards.
  await markHandled(ready.filter(packet => !failed.has(packet) && !(wasDelayed && changesMessages(packet))))
  return !failed.size
}

/** Handles packets that have just been received and persisted. Recalls among the packets in `next` are applied already. */
export async function handleNewPackets(packets: SocketPacket[], next: SocketPacket[]): Promise<void> {
  if (!await handle(packets, next))
    scheduleRetry()
}

/** Handles persisted packets that were left by an earlier run, a lost connection or a failure. */
export function retryUnhandled(): void {
  eventQueue(async () => {
    if (hasSessionEnded())
      return
    hasFailed = false
    // Wait for messages that are just being stored: they aren't unhandled.
    const unhandledPackets = await messageQueue(findUnhandledPackets)
    hasDelayedEvents = isCatchingUp
    if (await handle(unhandledPackets.map(normalisePacket)))
      retryDelay = INITIAL_RETRY_DELAY_MS
    else
      scheduleRetry()
    if (!isCatchingUp)
      await cleanUpInbox()
  }).catch((error) => {
    console.error('inbox', error)
    if (!hasSessionEnded())
      scheduleRetry()
  })
}

/** Retries receipts that arrived before the user's own message had its id. */
export function retryEarlyReceipts(): void {
  for (const queue of [messageQueue, eventQueue])
    queue(async () => hasFailed && retryUnhandled())
}
