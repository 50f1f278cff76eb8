import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { kindOf, packetIs } from '@/wire/packets'
import { idsIn } from '../events/packet'

export const isRecall = packetIs('recalled', 'groupRecalled')

/** What packets take back, so that nobody reads it before their turn comes */
export function recallsIn(packets: SocketPacket[]): Recall[] {
  return packets.filter(isRecall).flatMap((packet) => {
    const [messageId] = idsIn(packet)
    return messageId ? [{ messageId, action: packet.action as Recall['action'], sender: packet.sender }] : []
  })
}

/** The author takes back what stands in a chat, the group what stands in it. */
export const isTakenBack = (packet: SocketPacket, recalls: Recall[]): boolean =>
  recalls.some(recall => sameId(recall.messageId, packet.id) && sameId(recall.sender, packet.sender)
    && kindOf(recall)?.chat === kindOf(packet)?.chat)
