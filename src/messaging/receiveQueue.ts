import type { SocketPacket } from '@/wire/packet'
import { serverNow } from '@/common/time/serverTime'
import { deletePackets, filterUnhandled } from '@/data/messages/inbox'
import { emitAppEvent } from '@/frame/appEvents'
import { refetchBacklog } from './backlog/catchUp'
import { confirmNewPacket } from './connection/acknowledge'
import { hasNotification, notifyUser } from './featureHandlers'
import { findRecalls, isRecall, matchesRecall } from './handling/recalls'
import { handleNewPackets, persistPackets, usesMessageQueue } from './handling/unhandled'
import { eventQueue, hasSessionEnded, messageQueue } from './queues'

/** Packets confirmed in parallel */
const BATCH_SIZE = 50
const MAX_NEW_MESSAGE_AGE_MS = 60_000

interface ReceiveQueue {
  arrived: SocketPacket[]
  enqueue: typeof eventQueue
}

const messages: ReceiveQueue = { arrived: [], enqueue: messageQueue }
const events: ReceiveQueue = { arrived: [], enqueue: eventQueue }

/** Queues a packet that changes the local database. Packets that arrive together are handled together. */
export function enqueuePacket(packet: SocketPacket): void {
  // An older message may be a redelivery that was deleted here already: don't show it before checking.
  if (hasNotification(packet) && serverNow() - Number(packet.timestamp) < MAX_NEW_MESSAGE_AGE_MS)
    emitAppEvent('messageArriving', packet)
  findRecalls([packet]).forEach(recall => emitAppEvent('messageRecalled', recall))
  const queue = usesMessageQueue(packet) ? messages : events
  queue.arrived.push(packet)
  if (queue.arrived.length === 1)
    scheduleBatch(queue)
}

function scheduleBatch(queue: ReceiveQueue): void {
  queue.enqueue(() => handleNextBatch(queue)).catch((error) => {
    console.error('channel', error)
    refetchBacklog()
  })
}

/** Drops received packets on sign-out. The server redelivers unconfirmed ones after the next sign-in. */
export function clearReceived(): void {
  messages.arrived = []
  events.arrived = []
}

/** Persists packets, then confirms and handles them, so that a crash at any point loses none. */
async function handleNextBatch(queue: ReceiveQueue): Promise<void> {
  if (hasSessionEnded())
    return clearReceived()
  const packets = queue.arrived.splice(0, BATCH_SIZE)
  if (queue.arrived.length)
    scheduleBatch(queue)
  const [newPackets] = await Promise.all([filterUnhandled(packets), persistPackets(packets)])
  const accepted = await Promise.all(packets.map(confirmNewPacket))
  const refused = packets.filter((_, place) => !accepted[place])
  if (refused.length) {
    await deletePackets(refused)
    refetchBacklog()
  }
  const confirmedPackets = newPackets.filter(packet => !refused.includes(packet))
  // Some of these messages may have been recalled by now.
  const recalls = findRecalls([...confirmedPackets, ...queue.arrived])
  confirmedPackets.filter(packet => isRecall(packet) || (hasNotification(packet) && !matchesRecall(packet, recalls))).forEach(notifyUser)
  // An event may close a chat, so the messages before it are stored first.
  if (queue === events)
    await messageQueue(async () => {})
  await handleNewPackets(confirmedPackets, queue.arrived)
}
