import type { SocketPacket } from '@/wire/packet'
import { keepPackets, leftPackets, markHandled, tidyInbox } from '@/data/messages/inbox'
import { DatabaseFull } from '@/db/engine'
import { hint_text } from '@/frame/overlays'
import { kindOf, packetIs } from '@/wire/packets'
import { atOnce, hasEnded, inOrder } from '../lane'
import { readPacket } from '../line/readPacket'
import { handleAll } from './handleAll'

/** What has come is written down, and waits here until it can be handled. */

const FIRST_PAUSE_MS = 10_000
const LONGEST_PAUSE_MS = 300_000

const isAboutMessages = packetIs('read', 'recalled', 'groupRead', 'groupRecalled')
/** Goes ahead of all that else happens: a message, or what concerns nothing but messages. */
export const isAhead = (packet: SocketPacket): boolean =>
  kindOf(packet)?.to !== 'events' || isAboutMessages(packet) || packetIs('officialMessage')(packet)

/** The line is back, and what was missed is still on its way: events that come now are later ones. */
let isBehind = false
/** Events that came meanwhile are still to be handled: whatever else has come since then waits for its turn behind them. */
let eventsWait = false

export function fallBehind(): void {
  isBehind = true
  eventsWait = true
}

export function hasCaughtUp(): void {
  isBehind = false
  takeUpLeft()
}

/** The user knows that nothing can be kept; it is said again when there was room in between. */
let knowsFull = false

export async function writeDown(packets: SocketPacket[]): Promise<void> {
  try {
    await keepPackets(packets)
    knowsFull = false
  }
  catch (error) {
    if (error instanceof DatabaseFull && !knowsFull) {
      knowsFull = true
      hint_text('手机存储空间不足，暂时收不到新消息')
    }
    throw error
  }
}

/** Something couldn't be handled and waits for another try. */
let waiting = false
let pause = FIRST_PAUSE_MS
let nextTry: ReturnType<typeof setTimeout> | undefined

/** What couldn't be stored is tried until it can; whatever never can costs little. */
function tryLater(): void {
  clearTimeout(nextTry)
  nextTry = setTimeout(takeUpLeft, pause)
  pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
}

/** Handles packets that are written down. Answers whether none of them has to be tried again. */
async function handle(packets: SocketPacket[], next?: SocketPacket[]): Promise<boolean> {
  const wasBehind = eventsWait
  const ready = wasBehind ? packets.filter(isAhead) : packets
  const failed = await handleAll(ready, next)
  waiting ||= failed.size > 0
  // What was read or taken back may be among what is still to come: it is looked at again then.
  await markHandled(ready.filter(packet => !failed.has(packet) && !(wasBehind && isAboutMessages(packet))))
  return !failed.size
}

/** Handles packets that have just come and are written down. Recalls among those that come `next` count already. */
export async function handleNew(packets: SocketPacket[], next: SocketPacket[]): Promise<void> {
  if (!await handle(packets, next))
    tryLater()
}

/** Takes up what an earlier run of the app, a lost connection or a failure left unhandled. */
export function takeUpLeft(): void {
  inOrder(async () => {
    if (hasEnded())
      return
    waiting = false
    // Messages that are being stored at this moment aren't left.
    const left = await atOnce(leftPackets)
    eventsWait = isBehind
    if (await handle(left.map(readPacket)))
      pause = FIRST_PAUSE_MS
    else
      tryLater()
    if (!isBehind)
      await tidyInbox()
  }).catch((error) => {
    console.error('inbox', error)
    if (!hasEnded())
      tryLater()
  })
}

/** A message of the user's has got its number: receipts that came too early can be counted, also those that are just being looked at. */
export function takeUpEarly(): void {
  for (const lane of [atOnce, inOrder])
    lane(async () => waiting && takeUpLeft())
}
