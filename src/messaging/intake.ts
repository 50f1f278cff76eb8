import type { SocketPacket } from '@/wire/packet'
import { serverNow } from '@/common/time/serverTime'
import { dropPackets, unhandled } from '@/data/messages/inbox'
import { raise } from '@/frame/news'
import { fetchAgain } from './backlog/catchUp'
import { isRecall, isTakenBack, recallsIn } from './handling/recalls'
import { handleNew, isAhead, writeDown } from './handling/unfinished'
import { atOnce, hasEnded, inOrder } from './lane'
import { acknowledge } from './line/acknowledge'
import { hasNotice, notify } from './relays'

/** So many are confirmed side by side. */
const PORTION = 50
const NEW_MS = 60_000

interface Queue {
  arrived: SocketPacket[]
  inTurn: typeof inOrder
}

const messages: Queue = { arrived: [], inTurn: atOnce }
const events: Queue = { arrived: [], inTurn: inOrder }

/** Takes a packet that changes the local store. Those that come together are handled together. */
export function takeIn(packet: SocketPacket): void {
  // What is older may have been deleted here before the server heard that it had come.
  if (hasNotice(packet) && serverNow() - Number(packet.timestamp) < NEW_MS)
    raise('messageComes', packet)
  recallsIn([packet]).forEach(recall => raise('messageGoes', recall))
  const queue = isAhead(packet) ? messages : events
  queue.arrived.push(packet)
  if (queue.arrived.length === 1)
    takeNext(queue)
}

function takeNext(queue: Queue): void {
  queue.inTurn(() => takePortion(queue)).catch((error) => {
    console.error('channel', error)
    fetchAgain()
  })
}

/** What hasn't been confirmed comes again with the next sign-in. */
export function forgetArrived(): void {
  messages.arrived = []
  events.arrived = []
}

/** Written down first, then confirmed, then handled: wherever the app is interrupted, no packet is lost. */
async function takePortion(queue: Queue): Promise<void> {
  if (hasEnded())
    return forgetArrived()
  const packets = queue.arrived.splice(0, PORTION)
  if (queue.arrived.length)
    takeNext(queue)
  const [fresh] = await Promise.all([unhandled(packets), writeDown(packets)])
  const accepted = await Promise.all(packets.map(acknowledge))
  const refused = packets.filter((_, place) => !accepted[place])
  if (refused.length) {
    await dropPackets(refused)
    fetchAgain()
  }
  const wanted = fresh.filter(packet => !refused.includes(packet))
  // By now the recall of one of these may have come too.
  const recalls = recallsIn([...wanted, ...queue.arrived])
  wanted.filter(packet => isRecall(packet) || (hasNotice(packet) && !isTakenBack(packet, recalls))).forEach(notify)
  // An event may end a chat: what was said there before comes first.
  if (queue === events)
    await atOnce(async () => {})
  await handleNew(wanted, queue.arrived)
}
