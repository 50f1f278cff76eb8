import type { Infer } from '@/common/schema'
import { amount, id, list, name, number, oneOf, optional, record, text } from '@/common/schema'

export const MAX_FORESHOWS = 3
export const MAX_FORESHOW_LENGTH = 30

/** A scheduled broadcast */
export const imRoomForeshow = record({
  id,
  userId: id,
  userName: name,
  /** Such as "2025-03-07 20:30:00" in China time */
  openRoomTime: text,
  /** The weekdays on which it repeats, such as "1,3,5", starting with Monday; "0" for none */
  repeatTime: text,
  expirationTime: text,
  foreshowContent: text,
  /** The number of users with a reminder */
  foreshowUserCount: number,
  /** 1: the signed-in user has no reminder. */
  isForeshow: oneOf([0, 1], 1),
})
export type ImRoomForeshow = Infer<typeof imRoomForeshow>
export const foreshowPage = record({ content: list(imRoomForeshow) })

/** A scheduled broadcast shared in a chat, with formatted times */
export const foreshowCard = record({ userId: id, userName: name, repeatTime: text, openRoomTime: text, foreshowContent: text })
export type ForeshowCard = Infer<typeof foreshowCard>

/** Earned points that the anchor hasn't withdrawn yet */
export const liveAccount = record({ stayWithdrawGf: amount })
export type LiveAccount = Infer<typeof liveAccount>

const figures = record({ gainDiamondTotal: number, audienceNumTotal: number, increaseFansTotal: number, roomDurationTotal: number })
export type LiveFigures = Infer<typeof figures>
export const liveRoomData = record({ todayInfo: figures, sevenDayInfo: figures, monthDayInfo: figures })
export type LiveRoomData = Infer<typeof liveRoomData>

/** Kinds of changes to an anchor's balance */
export const LIVE_CHANGE = { withdrawal: 0, income: 1 } as const
const accountLogEntry = record({ id: optional(id), changeType: number, changeGf: amount, currencyType: number, createTime: text })
export type AccountLogEntry = Infer<typeof accountLogEntry>
const liveMonth = record({ time: text, expendAmount: amount, incomeAmount: amount, imUserAccountLogList: list(accountLogEntry) })
export type LiveMonth = Infer<typeof liveMonth>
export const liveBill = record({ content: list(liveMonth) })

/** A user whom an anchor has banned */
export const bannedUser = record({ uid: id, blackUsername: name, blackAvatar: text, operateUsername: name, crateTime: text })
export type BannedUser = Infer<typeof bannedUser>
