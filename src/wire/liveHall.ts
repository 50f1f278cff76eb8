import type { Infer } from '@/common/schema'
import { amount, id, list, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

export const MAX_FORESHOWS = 3
export const MAX_FORESHOW_LENGTH = 30

/** A live broadcast that an anchor has announced */
export const imRoomForeshow = record({
  id,
  userId: id,
  userName: name,
  /** When the announced broadcast starts, in China time, such as "2025-03-07 20:30:00" */
  openRoomTime: text,
  /** The weekdays on which the broadcast is repeated, such as "1,3,5" for Monday, Wednesday and Friday; "0" for none */
  repeatTime: text,
  expirationTime: text,
  foreshowContent: text,
  /** How many users want to be reminded of the broadcast */
  foreshowUserCount: number,
  /** 0: the signed-in user wants to be reminded of the broadcast, 1: doesn't want to. */
  isForeshow: oneOfOrDefault([0, 1], 1),
})
export type ImRoomForeshow = Infer<typeof imRoomForeshow>
export const foreshowPage = record({ content: list(imRoomForeshow) })

/** The content of a message that shares an announced broadcast. The times are text ready for display. */
export const foreshowCard = record({ userId: id, userName: name, repeatTime: text, openRoomTime: text, foreshowContent: text })
export type ForeshowCard = Infer<typeof foreshowCard>

/** The points that an anchor has earned with broadcasts and hasn't withdrawn yet */
export const liveAccount = record({ stayWithdrawGf: amount })
export type LiveAccount = Infer<typeof liveAccount>

const figures = record({ gainDiamondTotal: number, audienceNumTotal: number, increaseFansTotal: number, roomDurationTotal: number })
export type LiveFigures = Infer<typeof figures>
export const liveRoomData = record({ todayInfo: figures, sevenDayInfo: figures, monthDayInfo: figures })
export type LiveRoomData = Infer<typeof liveRoomData>

/** The `changeType` of an entry in the log of an anchor's earnings */
export const LIVE_CHANGE = { withdrawal: 0, income: 1 } as const
const accountLogEntry = record({ id: optional(id), changeType: number, changeGf: amount, currencyType: number, createTime: text })
export type AccountLogEntry = Infer<typeof accountLogEntry>
const liveMonth = record({ time: text, expendAmount: amount, incomeAmount: amount, imUserAccountLogList: list(accountLogEntry) })
export type LiveMonth = Infer<typeof liveMonth>
export const liveBill = record({ content: list(liveMonth) })

/** A user who is banned from an anchor's live rooms */
export const bannedUser = record({ uid: id, blackUsername: name, blackAvatar: text, operateUsername: name, crateTime: text })
export type BannedUser = Infer<typeof bannedUser>
