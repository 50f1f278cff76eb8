import type { Stored } from './collection'
import { defineCollection } from './collection'

/**
 * An unused reward for watching an advertisement: one more group for the user `target`, or a higher member limit for
 * the group `target`
 */
export interface UnusedReward extends Stored {
  slot: 'group' | 'members'
  target: number
  /** The new member limit of the group */
  upTo?: number
}

export const unusedRewards = defineCollection<UnusedReward>('rewards')
const rewardsFor = unusedRewards.index(({ slot, target }) => `${slot} ${target}`)
export const unusedRewardsOf = (slot: UnusedReward['slot'], target: number) => rewardsFor(`${slot} ${target}`)

/** An advertisement watched for the daily task. One that didn't count is stored, too, so that the user can be told why. */
export interface TaskView extends Stored {
  uid: number
  device: string
  /** Such as "2027-01-31" */
  day: string
  isCounted: boolean
}

export const taskViews = defineCollection<TaskView>('taskViews')
export const taskViewsOf = taskViews.index(({ uid }) => uid)
export const taskViewsOnDevice = taskViews.index(({ device, day }) => `${device} ${day}`)

/** The user's last daily check-in. The id is the user's id. */
export interface CheckInStreak extends Stored {
  day: string
  /** Consecutive days, up to seven */
  count: number
}

export const checkInStreaks = defineCollection<CheckInStreak>('signedIn')
