import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { sameId } from '@/common/ids'
import { storeMessages } from '@/data/messages/receive'
import { useUser } from '@/store/user'
import { kindOf, packetIs } from '@/wire/packets'
import { handleEvent } from '../events/handleEvent'
import { meetGroupsOf } from '../events/meetGroups'
import { hasEnded } from '../lane'
import { recallsIn } from './recalls'

/** Messages, notices, what the user wrote on another device, and from a backlog the lines of calls */
const isMessage = (packet: SocketPacket) => ['chats', 'calls'].includes(kindOf(packet)?.to ?? '')

/** They open or close a chat: what came before them must stand before, what came later after them. */
const endsOrBegins = packetIs('friendAccepted', 'unfriended', 'groupEntered', 'groupLost', 'groupDisbanded')
const isTurn = (packet: SocketPacket) => endsOrBegins(packet) || (packetIs('memberLeft')(packet) && sameId(packet.content, useUser().user?.id))

/**
 * Takes packets into the local store as if they came one by one, in their order. One that fails keeps none of the
 * others up; those that are worth another try are answered. Recalls among those that come `next` count already.
 */
export async function handleAll(packets: SocketPacket[], next: SocketPacket[] = []): Promise<Set<SocketPacket>> {
  const failed = new Set<SocketPacket>()
  const recalls = recallsIn([...packets, ...next])
  let section: SocketPacket[] = []

  async function attempt(packet: SocketPacket, work: () => Promise<void>) {
    try {
      await (hasEnded() ? failed.add(packet) : work())
    }
    catch (error) {
      console.error('packet', packet.action, packet.id, error)
      if (!isRefusal(error))
        failed.add(packet)
    }
  }

  /** Stores the lines that packets leave in chats: together, or in ever smaller parts around one that can't be stored. */
  async function store(lines: [packet: SocketPacket, line: SocketPacket][]) {
    if (lines.length <= 1) {
      for (const [packet, line] of lines)
        await attempt(packet, () => storeMessages([line], undefined, recalls))
      return
    }
    try {
      await storeMessages(lines.map(([, line]) => line), undefined, recalls)
    }
    catch {
      const middle = lines.length >> 1
      await store(lines.slice(0, middle))
      await store(lines.slice(middle))
    }
  }

  async function settle() {
    const packets = section
    section = []
    const messages = packets.filter(isMessage)
    await store(messages.map(packet => [packet, packet]))
    if (!hasEnded())
      meetGroupsOf(messages).catch(error => console.debug('groups', error))
    const lines: [SocketPacket, SocketPacket][] = []
    for (const packet of packets.filter(packet => !isMessage(packet))) {
      await attempt(packet, async () => {
        const line = await handleEvent(packet)
        if (line)
          lines.push([packet, line])
      })
    }
    await store(lines)
  }

  for (const packet of packets) {
    if (isTurn(packet))
      await settle()
    section.push(packet)
    if (isTurn(packet))
      await settle()
  }
  await settle()
  return failed
}
