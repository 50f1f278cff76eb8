import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { idsIn } from './events/packet'

export const isRecall = ({ action }: SocketPacket): boolean => ['101', '310'].includes(String(action))

/** What packets take back, so that nobody reads it before their turn comes */
export function recallsIn(packets: SocketPacket[]): Recall[] {
  return packets.filter(isRecall).flatMap((packet) => {
    const [messageId] = idsIn(packet)
    return messageId ? [{ messageId, action: String(packet.action) as Recall['action'], sender: packet.sender }] : []
  })
}

const OF_GROUPS = [3, 4]

/** The author takes back what stands in a chat, the group what stands in it. */
export const isTakenBack = ({ id, action, sender }: SocketPacket, recalls: Recall[]): boolean =>
  recalls.some(recall => sameId(recall.messageId, id) && sameId(recall.sender, sender)
    && (recall.action === '310') === OF_GROUPS.includes(Number(action)))
