import type { Infer, Schema } from '@/common/schema'
import { flag, id, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

/** What a spin of the prize wheel can win: points, ingots or a beast card */
export const WHEEL_PRIZE_TYPE = { points: 1, ingots: 2, card: 3 } as const

/** The `level` of prizes of only a few hundredths of a point */
export const TINY_PRIZE_LEVEL = 4

/** The stages of a prize-wheel game: the player collects points, then ingots, then beast cards. */
export const WHEEL_STAGE = { points: 0, ingots: 1, cards: 2 } as const

/** Whether the prize wheel as a whole is open: not started yet, running, or ended */
export const WHEEL_STATE = { waiting: 0, running: 1, ended: 2 } as const

/**
 * The state of one player's prize-wheel game: running, out of time, completed, or closed because the player has linked
 * no account of the sister platform
 */
export const PLAYER_STATE = { running: 0, late: 1, paid: 2, closed: 3 } as const

export const wheelActivity = record({
  recordId: id,
  uid: id,
  userName: name,
  userIcon: text,
  targetScore: number,
  currentScore: number,
  currentIngot: number,
  /** How many points, ingots or beast cards the player still needs in the current stage */
  gapValue: number,
  wdStatus: oneOfOrDefault([0, 1, 2], 0),
  expireStatus: oneOfOrDefault([0, 1, 2, 3], 3),
  scheduleStatus: oneOfOrDefault([0, 1, 2], 0),
  isCardCollected: flag,
  orvaneCardCount: number,
  dragonCardCount: number,
  kirinCardCount: number,
  pixiuCardCount: number,
  taotieCardCount: number,
  usableSpinCount: number,
  /** When the player's game ends, in China time, such as "2025-03-07 20:30:00" */
  endTime: text,
})
export type WheelActivity = Infer<typeof wheelActivity>

/** A prize shown on the wheel, or the one that a spin has won */
export const wheelPrize = record({
  id,
  level: oneOfOrDefault([1, 2, 3, 4], 2),
  type: oneOfOrDefault([1, 2, 3], 1),
  value: name,
})
export type WheelPrize = Infer<typeof wheelPrize>

export const wheelSpinCounts = record({ usableSpinCount: number, adCount: number, newUserCount: number, regularUserCount: number })
export type WheelSpinCounts = Infer<typeof wheelSpinCounts>

export const wheelWinner = record({ userIcon: text, userName: name, score: number })
export type WheelWinner = Infer<typeof wheelWinner>

export const wheelDraw = record({ winDesc: text, winTime: text, result: text })
export type WheelDraw = Infer<typeof wheelDraw>

export const wheelAssist = record({ userIcon: text, userName: name, time: text, description: text })
export type WheelAssist = Infer<typeof wheelAssist>

/** Creates the schema for a response of the prize wheel's endpoints. Errors also have code 200, but `status` false. */
export const createWheelReplySchema = <Of extends Schema>(of: Of) => record({ status: flag, msg: text, data: optional(of) })
export interface WheelReply<T> {
  status: boolean
  msg: string
  data?: T
}
