import type { Making } from './once'
import { id, list } from '@/common/read'
import { redPacketDetail as detail, groupSize, packetState, redPacketDraws, unpostedPacket } from '@/wire/redPacket'
import { findIn } from './begun'
import { ajax } from './client'

export const groupMemberCount = (groupId: number) => ajax({ url: '/group/member/groupMemberCount', params: { groupId }, needToken: true, reads: groupSize })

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
/** Answers the packet's id. */
export function sendRedPacket(packet: NewRedPacket) {
  const { type, packetNum, gfPrice, businessId, remark } = packet
  const makes: Making = {
    what: 'red packet',
    content: [type, packetNum, gfPrice, businessId, remark],
    mark: markOf(packet),
    async look(earlier) {
      const found = findIn((await unpostedPackets()).data.map(one => ({ id: one.id, text: markOf(one) })), earlier)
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
