import type { Infer } from '@/common/schema'
import { amount, flag, id, json, list, name, number, oneOf, record, text } from '@/common/schema'

/** The state of a red packet for the user, also stored in its message */
export const RED_PACKET_STATE = { open: 0, taken: 1, empty: 2, expired: 3 } as const
export const RED_PACKET_EMPTY = 300

export const RANDOM_SHARES = 0
export const EQUAL_SHARES = 1

export const RED_PACKET_LIMITS = { shares: 500, total: 10_000, least: 0.01, most: 200 } as const
export const DEFAULT_REMARK = '恭喜发财，大吉大利'

/** File names in static/red_envelope/ */
export const RED_PACKET_PICTURES = { i: 'red_min_true', he: 'red_min_false', top: 'top_box_2025', popup: 'red_box' } as const

/** The content of a red-packet message */
export const redPacketContent = json(record({
  id,
  title: name,
  is_red_open: oneOf([0, 1, 2, 3], 0),
  action: number,
  userInfo: record({ id, icon: text, name }),
}))
export type RedPacketContent = Infer<typeof redPacketContent>

export const groupSize = record({ groupMemberCount: number, uid: id, avatar: text, username: name })
export type GroupSize = Infer<typeof groupSize>

export const redPacketState = record({ userIsDraw: oneOf([0, 1, 2, 3], 0) })

export const redPacketDetail = record({
  uid: id,
  avatar: text,
  username: name,
  remark: name,
  /** The user's own share; 0 for none */
  userGetGfPrice: text,
  packetNum: number,
  getNum: number,
  gfPrice: text,
  getGfPrice: text,
  drawOverTime: text,
})
export type RedPacketDetail = Infer<typeof redPacketDetail>

const redPacketDraw = record({ uid: number, avatar: text, username: name, sectionGfPrice: amount, drawTime: text, isLuck: flag })
export type RedPacketDraw = Infer<typeof redPacketDraw>
export const redPacketDraws = record({ totalElements: number, content: list(redPacketDraw) })

/** A red packet that was paid for but not sent to a chat yet */
export const unsentRedPacket = record({ id, businessId: id, remark: name })
export type UnsentRedPacket = Infer<typeof unsentRedPacket>
