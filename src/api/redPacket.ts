import type { Write } from './writes/write'
import { id, list } from '@/common/read'
import { redPacketDetail as detail, groupSize, packetState, redPacketDraws, unpostedPacket } from '@/wire/redPacket'
import { spentSince } from './bills'
import { ajax, isRefusal } from './client'
import { hasMark } from './writes/pendingWrites'

export const groupMemberCount = (groupId: number) => ajax({ url: '/group/member/groupMemberCount', params: { groupId }, needToken: true, reads: groupSize, quiet: true })

export interface NewRedPacket {
  type: number
  packetNum: string
  /** Points, without and with the fee */
  gfPrice: string
  gfPricePay: string
  /** The group */
  businessId: number
  remark: string
  payPassword: string
}

/** What was paid for and stands in no chat yet; not every server tells. */
export const unpostedPackets = () => ajax({ url: '/redPacket/unposted', needToken: true, quiet: true, mayBeUnknown: true, reads: list(unpostedPacket) })

const markOf = ({ businessId, remark }: { businessId: number, remark: string }) => `${remark} in ${businessId}`
/** Answers the packet's id; none when one may be paid for already, and the user wants no other. */
export function sendRedPacket(packet: NewRedPacket) {
  const { type, packetNum, gfPrice, businessId, remark } = packet
  const makes: Write = {
    what: 'red packet',
    content: [type, packetNum, gfPrice, businessId, remark],
    mark: markOf(packet),
    async findExisting(earlier) {
      const waiting = await unpostedPackets().catch(error => isRefusal(error) ? undefined : Promise.reject(error))
      // Which one was paid for, nobody can say then.
      if (!waiting)
        return (await spentSince(earlier)).length ? { question: '刚才的红包可能已付款，但没有发出。要再发一个吗？' } : undefined
      const found = waiting.data.find(one => hasMark(markOf(one), earlier))
      return found && { data: found.id }
    },
  }
  return ajax({ url: '/redPacket/sendRedPacket', method: 'POST', data: packet, isJson: true, needToken: true, makes, reads: id })
}

export const getRedIsOver = (redPacketId: number) => ajax({ url: '/redPacket/getRedIsOver', params: { redPacketId }, needToken: true, reads: packetState })
export const getRedPacket = (redPacketId: number, businessId: number) =>
  ajax({ url: '/redPacket/getRedPacket', method: 'POST', data: { redPacketId, businessId }, isJson: true, needToken: true, mayBeEmpty: true })

export const redPacketDetail = (redPacketId: number) => ajax({ url: '/redPacket/redPacketDetail', params: { redPacketId }, needToken: true, reads: detail })
export const redPacketDetailList = (redPacketId: number, currentPage: number) =>
  ajax({ url: '/redPacket/redPacketDetailList', params: { redPacketId, currentPage }, needToken: true, reads: redPacketDraws })
