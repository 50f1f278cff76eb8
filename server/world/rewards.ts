import type { Stored } from './collection'
import { collection } from './collection'

/** What a watched advertisement has earned and nobody has used yet: a group more for the user `target`, places for the group `target` */
export interface Reward extends Stored {
  slot: 'group' | 'members'
  target: number
  /** So many members the group may have */
  upTo?: number
}

export const rewards = collection<Reward>('rewards')
const rewardsFor = rewards.index(({ slot, target }) => `${slot} ${target}`)
export const rewardsOf = (slot: Reward['slot'], target: number) => rewardsFor(`${slot} ${target}`)

/** One advertisement of the daily task; one that didn't count is kept too, so that its watcher can be told. */
export interface TaskView extends Stored {
  uid: number
  device: string
  /** "2027-01-31" */
  day: string
  isCounted: boolean
}

export const taskViews = collection<TaskView>('taskViews')
export const taskViewsOf = taskViews.index(({ uid }) => uid)
export const taskViewsOn = taskViews.index(({ device, day }) => `${device} ${day}`)

/** The last day on which somebody signed in, under the user's id */
export interface SignedIn extends Stored {
  day: string
  /** Days in a row, up to seven */
  count: number
}

export const signedIn = collection<SignedIn>('signedIn')
