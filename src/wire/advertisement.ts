import type { Read } from '@/common/read'
import { flag, key, number, record, text } from '@/common/read'

/** Where advertisements are watched for a reward: a group more, members more, spins of the wheel, points, a day signed in */
export const AD_SLOTS = ['group', 'members', 'wheel', 'task', 'signIn'] as const
export type AdSlot = typeof AD_SLOTS[number]

/** Whom a watched advertisement rewards, and for what: whoever shows it tells the server. */
export interface AdReward {
  slot: AdSlot
  /** A user by id, key or account, as the slot wants it */
  userId: string
  /** What else the reward belongs to, such as a group or a device */
  extra?: string
}

/** No film is shorter. */
export const SHORTEST_AD_MS = 5000

export const adTicket = record({ ticket: key })
export type AdTicket = Read<typeof adTicket>

export const taskProgress = record({
  /** 1: there is no task today */
  maxTimes: number,
  times: number,
  /** The last advertisement counted. */
  flag,
  /** A question for who has to show that he is a person */
  q: text,
  desc: text,
})
export type TaskProgress = Read<typeof taskProgress>

/** `count`: days in a row */
export const signInfo = record({ isSign: flag, count: number })
export type SignInfo = Read<typeof signInfo>
