import type { Infer } from '@/common/schema'
import { amount, flag, id, jsonText, list, name, number, oneOfOrDefault, record, text } from '@/common/schema'

/**
 * The state of a red packet for the signed-in user: it can be opened, the user has opened it, it is empty, or it has
 * expired. The app also stores the state in the message.
 */
export const RED_PACKET_STATE = { open: 0, taken: 1, empty: 2, expired: 3 } as const
export const RED_PACKET_EMPTY = 300

export const RANDOM_SHARES = 0
export const EQUAL_SHARES = 1

export const RED_PACKET_LIMITS = { shares: 500, total: 10_000, least: 0.01, most: 200 } as const
export const DEFAULT_REMARK = '恭喜发财，大吉大利'
export const MAX_REMARK_LENGTH = 40

/** Names of pictures that are sent with each red packet. This app draws red packets itself. */
export const RED_PACKET_PICTURES = { i: 'red_min_true', he: 'red_min_false', top: 'top_box_2025', popup: 'red_box' } as const

/** The content of a message with a red packet */
export const redPacketContent = jsonText(record({
  id,
  title: name,
  is_red_open: oneOfOrDefault([0, 1, 2, 3], 0),
  action: number,
  userInfo: record({ id, icon: text, name }),
}))
export type RedPacketContent = Infer<typeof redPacketContent>

export const groupSize = record({ groupMemberCount: number, uid: id, avatar: text, username: name })
export type GroupSize = Infer<typeof groupSize>

export const redPacketState = record({ userIsDraw: oneOfOrDefault([0, 1, 2, 3], 0) })

export const redPacketDetailRecord = record({
  uid: id,
  avatar: text,
  username: name,
  remark: name,
  /** How many points the user got from the red packet; 0 if the user hasn't opened it */
  userGetGfPrice: text,
  packetNum: number,
  getNum: number,
  gfPrice: text,
  getGfPrice: text,
  drawOverTime: text,
})
export type RedPacketDetail = Infer<typeof redPacketDetailRecord>

const redPacketDraw = record({ uid: number, avatar: text, username: name, sectionGfPrice: amount, drawTime: text, isLuck: flag })
export type RedPacketDraw = Infer<typeof redPacketDraw>
export const redPacketDraws = record({ totalElements: number, content: list(redPacketDraw) })

/** A red packet that the user has paid for, but that wasn't sent to its group yet */
export const unsentRedPacket = record({ id, businessId: id, remark: name })
export type UnsentRedPacket = Infer<typeof unsentRedPacket>
