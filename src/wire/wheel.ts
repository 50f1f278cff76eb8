import type { Infer, Schema } from '@/common/schema'
import { flag, id, name, number, oneOf, optional, record, text } from '@/common/schema'

/** What a spin can win: points, ingots or a beast card */
export const WHEEL_PRIZE_TYPE = { points: 1, ingots: 2, card: 3 } as const

/** The stages of the game: collecting points, then ingots, then beast cards */
export const WHEEL_STAGE = { points: 0, ingots: 1, cards: 2 } as const

/** The state of the prize wheel for everyone */
export const WHEEL_STATE = { waiting: 0, running: 1, ended: 2 } as const

/** The state of one player's game */
export const PLAYER_STATE = { running: 0, late: 1, paid: 2, closed: 3 } as const

export const wheelActivity = record({
  recordId: id,
  uid: id,
  userName: name,
  userIcon: text,
  targetScore: number,
  currentScore: number,
  currentIngot: number,
  /** The amount missing in this stage */
  gapValue: number,
  wdStatus: oneOf([0, 1, 2], 0),
  expireStatus: oneOf([0, 1, 2, 3], 3),
  scheduleStatus: oneOf([0, 1, 2], 0),
  isCardCollected: flag,
  orvaneCardCount: number,
  dragonCardCount: number,
  kirinCardCount: number,
  pixiuCardCount: number,
  taotieCardCount: number,
  usableSpinCount: number,
  /** Date and time without a time zone */
  endTime: text,
})
export type WheelActivity = Infer<typeof wheelActivity>

/** A field of the wheel, or the prize of a spin */
export const wheelPrize = record({
  id,
  level: oneOf([1, 2, 3, 4], 2),
  type: oneOf([1, 2, 3], 1),
  value: name,
})
export type WheelPrize = Infer<typeof wheelPrize>

export const wheelSpins = record({ usableSpinCount: number, adCount: number, newUserCount: number, regularUserCount: number })
export type WheelSpins = Infer<typeof wheelSpins>

export const wheelWinner = record({ userIcon: text, userName: name, score: number })
export type WheelWinner = Infer<typeof wheelWinner>

export const wheelDraw = record({ winDesc: text, winTime: text, result: text })
export type WheelDraw = Infer<typeof wheelDraw>

export const wheelAssist = record({ userIcon: text, userName: name, time: text, description: text })
export type WheelAssist = Infer<typeof wheelAssist>

/** The response of the prize wheel's endpoints. Errors also have code 200 but `status` false. */
export const wheelReplySchema = <Of extends Schema>(of: Of) => record({ status: flag, msg: text, data: optional(of) })
export interface WheelReply<T> {
  status: boolean
  msg: string
  data?: T
}
