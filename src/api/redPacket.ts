import type { Write } from './writes/write'
import { id, list } from '@/common/schema'
import { groupSize, redPacketDetailRecord, redPacketDraws, redPacketState, unsentRedPacket } from '@/wire/redPacket'
import { findPointsPaymentsSinceAttempt } from './bills'
import { ajax, isRefusal } from './client'
import { matchesSentText } from './writes/pendingWrites'

export const groupMemberCount = (groupId: number) => ajax({ url: '/group/member/groupMemberCount', params: { groupId }, needToken: true, reads: groupSize, quiet: true })

export interface NewRedPacket {
  type: number
  packetNum: string
  /** The red packet's total in points, without and with the fee */
  gfPrice: string
  gfPricePay: string
  /** The id of the group that gets the red packet */
  businessId: number
  remark: string
  payPassword: string
}

/** Fetches the red packets that were paid for but not sent to a chat. Not every server has this endpoint. */
export const getUnsentRedPackets = () => ajax({ url: '/redPacket/unposted', needToken: true, quiet: true, isOptionalEndpoint: true, reads: list(unsentRedPacket) })

const markOfRedPacket = ({ businessId, remark }: { businessId: number, remark: string }) => `${remark} in ${businessId}`
/**
 * Pays for a red packet and returns its id. Returns no id if an earlier attempt may have paid for one already and the
 * user doesn't want another.
 */
export function sendRedPacket(packet: NewRedPacket) {
  const { type, packetNum, gfPrice, businessId, remark } = packet
  const makes: Write = {
    what: `red packet in group ${businessId}`,
    content: [type, packetNum, gfPrice, businessId, remark],
    mark: markOfRedPacket(packet),
    async findExisting(earlier) {
      const unsent = await getUnsentRedPackets().catch(error => isRefusal(error) ? undefined : Promise.reject(error))
      // This server can't list unsent red packets. The points log only shows that something was paid for, so the user
      // is asked.
      if (!unsent)
        return (await findPointsPaymentsSinceAttempt(earlier)).length ? { question: '刚才的红包可能已付款，但没有发出。要再发一个吗？' } : undefined
      const existingPacket = unsent.data.find(one => matchesSentText(markOfRedPacket(one), earlier))
      return existingPacket && { data: existingPacket.id }
    },
  }
  return ajax({ url: '/redPacket/sendRedPacket', method: 'POST', data: packet, isJson: true, needToken: true, makes, reads: id })
}

export const getRedIsOver = (redPacketId: number) => ajax({ url: '/redPacket/getRedIsOver', params: { redPacketId }, needToken: true, reads: redPacketState })
export const getRedPacket = (redPacketId: number, businessId: number) =>
  ajax({ url: '/redPacket/getRedPacket', method: 'POST', data: { redPacketId, businessId }, isJson: true, needToken: true, mayBeEmpty: true })

export const redPacketDetail = (redPacketId: number) => ajax({ url: '/redPacket/redPacketDetail', params: { redPacketId }, needToken: true, reads: redPacketDetailRecord })
export const redPacketDetailList = (redPacketId: number, currentPage: number) =>
  ajax({ url: '/redPacket/redPacketDetailList', params: { redPacketId, currentPage }, needToken: true, reads: redPacketDraws })
