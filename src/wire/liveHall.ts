import type { Read } from '@/common/read'
import { id, list, maybe, name, number, oneOf, record, sum, text } from '@/common/read'

export const MOST_FORESHOWS = 3
export const FORESHOW_WORDS = 30

/** What an anchor has announced */
export const imRoomForeshow = record({
  id,
  userId: id,
  userName: name,
  /** "2025-03-07 20:30:00", in China */
  openRoomTime: text,
  /** The weekdays on which it comes again, "1,3,5" from Monday on; "0" for none */
  repeatTime: text,
  expirationTime: text,
  foreshowContent: text,
  /** How many wait for it */
  foreshowUserCount: number,
  /** 1: the signed-in user doesn't wait for it */
  isForeshow: oneOf([0, 1], 1),
})
export type ImRoomForeshow = Read<typeof imRoomForeshow>
export const foreshowPage = record({ content: list(imRoomForeshow) })

/** An announcement in a chat: its times are written out. */
export const foreshowCard = record({ userId: id, userName: name, repeatTime: text, openRoomTime: text, foreshowContent: text })
export type ForeshowCard = Read<typeof foreshowCard>

/** Points that the anchor's broadcasts have earned and nobody has taken out yet */
export const liveAccount = record({ stayWithdrawGf: sum })
export type LiveAccount = Read<typeof liveAccount>

const figures = record({ gainDiamondTotal: number, audienceNumTotal: number, increaseFansTotal: number, roomDurationTotal: number })
export type LiveFigures = Read<typeof figures>
export const liveRoomData = record({ todayInfo: figures, sevenDayInfo: figures, monthDayInfo: figures })
export type LiveRoomData = Read<typeof liveRoomData>

/** What moved an anchor's account */
export const LIVE_CHANGE = { withdrawal: 0, income: 1 } as const
const liveLine = record({ id: maybe(id), changeType: number, changeGf: sum, currencyType: number, createTime: text })
export type LiveLine = Read<typeof liveLine>
const liveMonth = record({ time: text, expendAmount: sum, incomeAmount: sum, imUserAccountLogList: list(liveLine) })
export type LiveMonth = Read<typeof liveMonth>
export const liveBill = record({ content: list(liveMonth) })

/** Somebody whom an anchor doesn't let in */
export const shutOutUser = record({ uid: id, blackUsername: name, blackAvatar: text, operateUsername: name, crateTime: text })
export type ShutOutUser = Read<typeof shutOutUser>
