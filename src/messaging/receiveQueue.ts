import type { SocketPacket } from '@/wire/packet'
import { serverNow } from '@/common/time/serverTime'
import { deletePacketsAwaitingRedelivery, filterUnhandledPackets } from '@/data/messages/inbox'
import { emitAppEvent } from '@/frame/appEvents'
import { catchUpAfterPacketFailure } from './backlog/catchUp'
import { confirmPacketBeforeHandling } from './connection/packetConfirmation'
import { needsNotification, showOrRemoveNotification } from './featureHandlers'
import { findRecalls, isRecall, matchesRecall } from './handling/recalls'
import { canOvertakeEvents, handlePacketsOrRetryLater, persistPackets } from './handling/unhandled'
import { eventQueue, hasSessionEnded, messageQueue } from './queues'

/** At most this many packets are saved, confirmed and handled together. */
const BATCH_SIZE = 50
const MAX_NEW_MESSAGE_AGE_MS = 60_000

interface ReceiveQueue {
  arrived: SocketPacket[]
  enqueue: typeof eventQueue
}

const messages: ReceiveQueue = { arrived: [], enqueue: messageQueue }
const events: ReceiveQueue = { arrived: [], enqueue: eventQueue }

/** Queues a packet that changes the local database. Open chats show new messages and recalls at once. */
export function enqueuePacket(packet: SocketPacket): void {
  // An older message may be a redelivery that the user has deleted here: check the database before showing it.
  if (needsNotification(packet) && serverNow() - Number(packet.timestamp) < MAX_NEW_MESSAGE_AGE_MS)
    emitAppEvent('messageArriving', packet)
  findRecalls([packet]).forEach(recall => emitAppEvent('messageRecalled', recall))
  const queue = canOvertakeEvents(packet) ? messages : events
  queue.arrived.push(packet)
  if (queue.arrived.length === 1)
    scheduleBatch(queue)
}

function scheduleBatch(queue: ReceiveQueue): void {
  queue.enqueue(() => handleNextBatch(queue)).catch((error) => {
    console.error('channel', error)
    catchUpAfterPacketFailure()
  })
}

/** Drops packets that aren't handled yet, on sign-out. They are unconfirmed, so the server delivers them again. */
export function clearReceiveQueue(): void {
  messages.arrived = []
  events.arrived = []
}

/** Saves packets, then confirms and handles them, so that a crash at any point loses none. */
async function handleNextBatch(queue: ReceiveQueue): Promise<void> {
  if (hasSessionEnded())
    return clearReceiveQueue()
  const packets = queue.arrived.splice(0, BATCH_SIZE)
  if (queue.arrived.length)
    scheduleBatch(queue)
  const [newPackets] = await Promise.all([filterUnhandledPackets(packets), persistPackets(packets)])
  const accepted = await Promise.all(packets.map(confirmPacketBeforeHandling))
  const refused = packets.filter((_, index) => !accepted[index])
  if (refused.length) {
    await deletePacketsAwaitingRedelivery(refused)
    catchUpAfterPacketFailure()
  }
  const confirmedPackets = newPackets.filter(packet => !refused.includes(packet))
  // Show no notifications for messages that have been recalled by now.
  const recalls = findRecalls([...confirmedPackets, ...queue.arrived])
  confirmedPackets.filter(packet => isRecall(packet) || (needsNotification(packet) && !matchesRecall(packet, recalls))).forEach(showOrRemoveNotification)
  // Events such as the end of a friendship open or close a chat: the messages before them must be stored first.
  if (queue === events)
    await messageQueue(async () => {})
  await handlePacketsOrRetryLater(confirmedPackets, queue.arrived)
}
