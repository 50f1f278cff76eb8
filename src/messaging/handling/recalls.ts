import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { parseIdsFromContent } from '../events/packetContent'

export const isRecall = createPacketMatcher('recalled', 'groupRecalled')

/** Finds out which messages the packets recall, so that these messages are never shown. */
export function findRecalls(packets: SocketPacket[]): Recall[] {
  return packets.filter(isRecall).flatMap((packet) => {
    const [messageId] = parseIdsFromContent(packet)
    return messageId ? [{ messageId, action: packet.action as Recall['action'], sender: packet.sender }] : []
  })
}

/** Whether one of the recalls concerns this message. It must come from the same sender, in the same kind of chat. */
export const matchesRecall = (packet: SocketPacket, recalls: Recall[]): boolean =>
  recalls.some(recall => sameId(recall.messageId, packet.id) && sameId(recall.sender, packet.sender)
    && packetDefinitionOf(recall)?.chat === packetDefinitionOf(packet)?.chat)
