import type { Infer } from '@/common/schema'
import { flag, key, number, record, text } from '@/common/schema'

/** The rewards for watching an advertisement: a group, group members, wheel spins, points, or a check-in */
export const AD_SLOTS = ['group', 'members', 'wheel', 'task', 'signIn'] as const
export type AdSlot = typeof AD_SLOTS[number]

/** What to reward for a watched advertisement, and whom */
export interface AdReward {
  slot: AdSlot
  /** The user's id, key or account name, depending on the slot */
  userId: string
  /** Further data, such as a group or device id */
  extra?: string
}

/** Advertisements are never shorter. */
export const MIN_AD_MS = 5000

export const adTicket = record({ ticket: key })
export type AdTicket = Infer<typeof adTicket>

export const taskProgress = record({
  /** 1: no task today */
  maxTimes: number,
  times: number,
  /** Whether the last advertisement was counted */
  flag,
  /** A question to prove that the user is human */
  q: text,
  desc: text,
})
export type TaskProgress = Infer<typeof taskProgress>

/** `count` is the number of consecutive days. */
export const signInfo = record({ isSign: flag, count: number })
export type SignInfo = Infer<typeof signInfo>
