import type { SocketPacket } from '@/wire/packet'
import { dropPackets, keepPackets, leftPackets, markHandled, tidyInbox, unhandled } from '@/data/messages/inbox'
import { DatabaseFull } from '@/db/engine'
import { raise } from '@/frame/news'
import { hint_text } from '@/frame/overlays'
import { packetIs } from '@/wire/packets'
import { acknowledge } from './acknowledge'
import { say } from './connection'
import { handleAll } from './handleAll'
import { hasEnded, inOrder } from './lane'
import { readPacket } from './readPacket'
import { isRecall, isTakenBack, recallsIn } from './recalls'
import { notify } from './relays'

/** So many are confirmed side by side. */
const PORTION = 50
const TRY_AGAIN_MS = 10_000
const LONGEST_PAUSE_MS = 300_000

let arrived: SocketPacket[] = []
/** Something couldn't be handled and waits for another try. */
let waiting = false
/** The user knows that nothing can be kept; it is said again when there was room in between. */
let knowsFull = false

const hasNotice = packetIs('message', 'groupMessage', 'robotMessage', 'officialMessage')

/** Takes a packet that changes the local store. Those that come together are handled together. */
export function takeIn(packet: SocketPacket): void {
  if (hasNotice(packet))
    raise('messageComes', packet)
  recallsIn([packet]).forEach(recall => raise('messageGoes', recall))
  arrived.push(packet)
  if (arrived.length === 1)
    takeNext()
}

/** The server still has what isn't confirmed. */
const askAgain = () => setTimeout(say, TRY_AGAIN_MS, { say: 'missed' })

function takeNext(): void {
  inOrder(takePortion).catch((error) => {
    console.error('channel', error)
    if (error instanceof DatabaseFull && !knowsFull) {
      knowsFull = true
      hint_text('手机存储空间不足，暂时收不到新消息')
    }
    askAgain()
  })
}

/** What hasn't been confirmed comes again with the next sign-in. */
export function forgetArrived(): void {
  arrived = []
}

/** Written down first, then confirmed, then handled: wherever the app is interrupted, no packet is lost. */
async function takePortion(): Promise<void> {
  if (hasEnded())
    return forgetArrived()
  const packets = arrived.splice(0, PORTION)
  if (arrived.length)
    takeNext()
  const [fresh] = await Promise.all([unhandled(packets), keepPackets(packets)])
  knowsFull = false
  const accepted = await Promise.all(packets.map(acknowledge))
  const refused = packets.filter((_, place) => !accepted[place])
  if (refused.length) {
    await dropPackets(refused)
    askAgain()
  }
  const wanted = fresh.filter(packet => !refused.includes(packet))
  // By now the recall of one of these may have come too.
  const recalls = recallsIn([...wanted, ...arrived])
  wanted.filter(packet => isRecall(packet) || (hasNotice(packet) && !isTakenBack(packet, recalls))).forEach(notify)
  if (!await settle(wanted))
    tryLater()
}

let pause = TRY_AGAIN_MS
let nextTry: ReturnType<typeof setTimeout> | undefined

/** What couldn't be stored is tried until it can; whatever never can costs little. */
function tryLater(): void {
  clearTimeout(nextTry)
  nextTry = setTimeout(takeUpLeft, pause)
  pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
}

/** Answers whether nothing is left to be tried again. */
async function settle(packets: SocketPacket[]): Promise<boolean> {
  const failed = await handleAll(packets, arrived)
  waiting ||= failed.size > 0
  await markHandled(packets.filter(packet => !failed.has(packet)))
  return !failed.size
}

/** Takes up what an earlier run of the app, or a lost connection, left unhandled. */
export function takeUpLeft(): void {
  inOrder(async () => {
    if (hasEnded())
      return
    waiting = false
    await tidyInbox()
    if (await settle((await leftPackets()).map(readPacket)))
      pause = TRY_AGAIN_MS
    else
      tryLater()
  }).catch((error) => {
    console.error('inbox', error)
    if (!hasEnded())
      tryLater()
  })
}

/** A message of the user's has got its number: receipts that came too early can be counted. */
export function takeUpEarly(): void {
  inOrder(async () => {
    if (waiting)
      takeUpLeft()
  })
}
