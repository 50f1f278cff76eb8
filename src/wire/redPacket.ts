import type { Read } from '@/common/read'
import { flag, id, json, list, name, number, oneOf, record, sum, text } from '@/common/read'

/** How a packet stands for somebody; also what its bubble remembers. */
export const PACKET = { open: 0, taken: 1, empty: 2, expired: 3 } as const
export const NOTHING_LEFT = 300

export const LUCKY = 0
export const NORMAL = 1

export const PACKET_LIMITS = { shares: 500, total: 10_000, least: 0.01, most: 200 } as const
export const USUAL_REMARK = '恭喜发财，大吉大利'

/** Names of pictures under static/red_envelope/ */
export const PACKET_PICTURES = { i: 'red_min_true', he: 'red_min_false', top: 'top_box_2025', popup: 'red_box' } as const

/** What a message holds that carries a packet */
export const redPacketContent = json(record({
  id,
  title: name,
  is_red_open: oneOf([0, 1, 2, 3], 0),
  action: number,
  userInfo: record({ id, icon: text, name }),
}))
export type RedPacketContent = Read<typeof redPacketContent>

export const groupSize = record({ groupMemberCount: number, uid: id, avatar: text, username: name })
export type GroupSize = Read<typeof groupSize>

export const packetState = record({ userIsDraw: oneOf([0, 1, 2, 3], 0) })

export const redPacketDetail = record({
  uid: id,
  avatar: text,
  username: name,
  remark: name,
  /** The viewer's own share; 0 for who has none */
  userGetGfPrice: text,
  packetNum: number,
  getNum: number,
  gfPrice: text,
  getGfPrice: text,
  drawOverTime: text,
})
export type RedPacketDetail = Read<typeof redPacketDetail>

const redPacketDraw = record({ uid: number, avatar: text, username: name, sectionGfPrice: sum, drawTime: text, isLuck: flag })
export type RedPacketDraw = Read<typeof redPacketDraw>
export const redPacketDraws = record({ totalElements: number, content: list(redPacketDraw) })

/** A packet that was paid for and stands in no chat yet */
export const unpostedPacket = record({ id, businessId: id, remark: name })
export type UnpostedPacket = Read<typeof unpostedPacket>
