import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { createPacketMatcher, packetKindOf } from '@/wire/packets'
import { parsePacketIds } from '../events/packetContent'

export const isRecall = createPacketMatcher('recalled', 'groupRecalled')

/** The recalls among the packets, so that a message recalled later is never shown */
export function findRecalls(packets: SocketPacket[]): Recall[] {
  return packets.filter(isRecall).flatMap((packet) => {
    const [messageId] = parsePacketIds(packet)
    return messageId ? [{ messageId, action: packet.action as Recall['action'], sender: packet.sender }] : []
  })
}

/** A recall applies only within the chat and from the sender of the message. */
export const matchesRecall = (packet: SocketPacket, recalls: Recall[]): boolean =>
  recalls.some(recall => sameId(recall.messageId, packet.id) && sameId(recall.sender, packet.sender)
    && packetKindOf(recall)?.chat === packetKindOf(packet)?.chat)
