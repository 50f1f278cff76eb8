import type { Infer } from '@/common/schema'
import { flag, key, number, record, text } from '@/common/schema'

/**
 * What users can earn by watching an advertisement: another group, more members for a group, wheel spins, points
 * ("task"), or a check-in
 */
export const AD_SLOTS = ['group', 'members', 'wheel', 'task', 'signIn'] as const
export type AdSlot = typeof AD_SLOTS[number]

/** The reward that a user wants to earn by watching an advertisement */
export interface AdReward {
  slot: AdSlot
  /**
   * Identifies the user who watches, depending on `slot`: by id ("group", "members"), by `userKey` ("wheel", "signIn"),
   * or by the name of the user's linked account on the sister platform ("task")
   */
  userId: string
  /** What the reward belongs to: the group for more members, the wheel game for spins, or the device for tasks */
  extra?: string
}

/** Minimum duration of an advertisement. If the app reports its end earlier, there is no reward. */
export const MIN_AD_MS = 5000

export const adTicket = record({ ticket: key })
export type AdTicket = Infer<typeof adTicket>

export const taskProgressRecord = record({
  /** How many advertisements can earn points today. The server sends 1 if none can. */
  maxTimes: number,
  times: number,
  /** Whether the last advertisement that the user watched earned points */
  flag,
  /** A question that the user must answer to prove that they are human: its text, or the name of a picture */
  q: text,
  desc: text,
})
export type TaskProgress = Infer<typeof taskProgressRecord>

/** Whether the user has checked in today, and for how many days in a row (`count`) */
export const signInfo = record({ isSign: flag, count: number })
export type SignInfo = Infer<typeof signInfo>
