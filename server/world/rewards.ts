import type { Stored } from './collection'
import { defineCollection } from './collection'

/**
 * A limit that somebody has raised by watching an advertisement. "group": the user `target` may create one more group,
 * which uses this up. "members": the group `target` may have `upTo` members.
 */
export interface LimitIncrease extends Stored {
  slot: 'group' | 'members'
  target: number
  /** How many members the group may have now */
  upTo?: number
}

export const limitIncreases = defineCollection<LimitIncrease>('rewards')
const limitIncreasesByTarget = limitIncreases.index(({ slot, target }) => `${slot} ${target}`)
/** The increases of a user's limit of groups; each allows one more group. */
export const groupCreationLimitIncreasesOf = (uid: number) => limitIncreasesByTarget(`group ${uid}`)
/** The increases of a group's limit of members */
export const memberLimitIncreasesOf = (groupId: number) => limitIncreasesByTarget(`members ${groupId}`)

/**
 * An advertisement that a user has watched for the daily task. It's stored even if it didn't count, so that the app can
 * tell the user.
 */
export interface TaskAdView extends Stored {
  uid: number
  device: string
  /** The day in China, such as "2027-01-31" */
  day: string
  isCounted: boolean
}

export const taskAdViews = defineCollection<TaskAdView>('taskViews')
export const taskAdViewsOf = taskAdViews.index(({ uid }) => uid)
export const taskAdViewsOnDevice = taskAdViews.index(({ device, day }) => `${device} ${day}`)

/** A user's daily check-ins in a row; `day` is the last one. The id is the user's id. */
export interface CheckInStreak extends Stored {
  day: string
  /** On how many days in a row the user has checked in, at most seven */
  count: number
}

export const checkInStreaks = defineCollection<CheckInStreak>('signedIn')
