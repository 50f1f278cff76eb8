import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { sameId } from '@/common/ids'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { useUser } from '@/store/user'
import { createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { handleEvent } from '../events/handleEvent'
import { loadUnknownGroups } from '../events/loadNewGroups'
import { hasSessionEnded } from '../queues'
import { findRecalls } from './recalls'

/** Whether a packet is stored in a chat: messages, notices, own messages from other devices, and missed calls. */
const isMessage = (packet: SocketPacket) => ['chats', 'calls'].includes(packetDefinitionOf(packet)?.to ?? '')

/** Events that open or close a chat. Earlier messages must be stored before them, and later ones after them. */
const opensOrClosesChat = createPacketMatcher('friendAccepted', 'unfriended', 'groupEntered', 'groupLost', 'groupDisbanded')
const separatesMessages = (packet: SocketPacket) => opensOrClosesChat(packet) || (createPacketMatcher('memberLeft')(packet) && sameId(packet.content, useUser().user?.id))

/** A refusal may be a passing fault of the server, so a packet that needs the refused request is retried this long. */
const REFUSAL_RETRY_PERIOD_MS = 2 * 60_000
/** When the server first refused a request that handling a packet needs, by the packet's id and action */
const firstRefusals = new Map<string, number>()

/** Remembers that a request for a packet was refused, and returns for how long that has been so, in milliseconds. */
function measureRefusal({ id, action }: SocketPacket): number {
  const key = `${id} ${action}`
  const first = firstRefusals.get(key) ?? performance.now()
  firstRefusals.set(key, first)
  return performance.now() - first
}

/**
 * Handles packets as if they had arrived one by one. A failing packet doesn't stop the others; returns those worth a
 * retry. Messages that `laterPackets` recall are stored as recalled.
 */
export async function tryToHandlePackets(packets: SocketPacket[], laterPackets: SocketPacket[] = []): Promise<Set<SocketPacket>> {
  const failed = new Set<SocketPacket>()
  const recalls = findRecalls([...packets, ...laterPackets])
  let batch: SocketPacket[] = []

  async function attempt(packet: SocketPacket, handle: () => Promise<void>) {
    try {
      await (hasSessionEnded() ? failed.add(packet) : handle())
    }
    catch (error) {
      console.error('packet', packet.action, packet.id, error)
      if (!isRefusal(error) || measureRefusal(packet) < REFUSAL_RETRY_PERIOD_MS)
        failed.add(packet)
    }
  }

  /** Stores messages and notices in chats. If that fails, halves the list until only the faulty message is left out. */
  async function store(messages: [packet: SocketPacket, line: SocketPacket][]) {
    if (messages.length <= 1) {
      for (const [packet, line] of messages)
        await attempt(packet, () => storeMessagesAndUpdateChats([line], undefined, recalls))
      return
    }
    try {
      await storeMessagesAndUpdateChats(messages.map(([, line]) => line), undefined, recalls)
    }
    catch {
      const middle = messages.length >> 1
      await store(messages.slice(0, middle))
      await store(messages.slice(middle))
    }
  }

  async function handleBatch() {
    const packets = batch
    batch = []
    const messages = packets.filter(isMessage)
    await store(messages.map(packet => [packet, packet]))
    if (!hasSessionEnded())
      loadUnknownGroups(messages).catch(error => console.debug('groups', error))
    const notices: [SocketPacket, SocketPacket][] = []
    for (const packet of packets.filter(packet => !isMessage(packet))) {
      await attempt(packet, async () => {
        const notice = await handleEvent(packet)
        if (notice)
          notices.push([packet, notice])
      })
    }
    await store(notices)
  }

  for (const packet of packets) {
    if (separatesMessages(packet))
      await handleBatch()
    batch.push(packet)
    if (separatesMessages(packet))
      await handleBatch()
  }
  await handleBatch()
  return failed
}
