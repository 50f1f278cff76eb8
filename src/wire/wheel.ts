import type { Read, Reader } from '@/common/read'
import { flag, id, maybe, name, number, oneOf, record, text } from '@/common/read'

/** How a draw can be won: 1 points, 2 ingots, 3 a beast card */
export const PRIZE = { points: 1, ingots: 2, card: 3 } as const

/** What is collected: first points, then ingots, at last the beast cards */
export const STAGE = { points: 0, ingots: 1, cards: 2 } as const

/** Whether the wheel can be played at all */
export const WHEEL = { waiting: 0, running: 1, ended: 2 } as const

/** What has become of one person's activity */
export const ACTIVITY = { running: 0, late: 1, paid: 2, closed: 3 } as const

export const wheelActivity = record({
  recordId: id,
  uid: id,
  userName: name,
  userIcon: text,
  targetScore: number,
  currentScore: number,
  currentIngot: number,
  /** What is still missing in this stage */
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
  /** A date and time without a zone */
  endTime: text,
})
export type WheelActivity = Read<typeof wheelActivity>

/** A place on the wheel, and what a draw has won */
export const wheelPrize = record({
  id,
  level: oneOf([1, 2, 3, 4], 2),
  type: oneOf([1, 2, 3], 1),
  value: name,
})
export type WheelPrize = Read<typeof wheelPrize>

export const wheelSpins = record({ usableSpinCount: number, adCount: number, newUserCount: number, regularUserCount: number })
export type WheelSpins = Read<typeof wheelSpins>

export const wheelWinner = record({ userIcon: text, userName: name, score: number })
export type WheelWinner = Read<typeof wheelWinner>

export const wheelDraw = record({ winDesc: text, winTime: text, result: text })
export type WheelDraw = Read<typeof wheelDraw>

export const wheelAssist = record({ userIcon: text, userName: name, time: text, description: text })
export type WheelAssist = Read<typeof wheelAssist>

/** Refusals come with code 200 as well: `status` tells whether the server agreed. */
export const wheelReply = <Of extends Reader>(of: Of) => record({ status: flag, msg: text, data: maybe(of) })
export interface WheelReply<T> {
  status: boolean
  msg: string
  data?: T
}
