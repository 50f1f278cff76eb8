import type { Stored } from './collection'
import { collection } from './collection'

/** An advertisement that was watched to its end, and what for: `extra` 1 a group more for the user `target`, 2 five members more for the group `target` */
export interface Reward extends Stored {
  extra: number
  target: number
}

export const rewards = collection<Reward>('rewards')
const rewardsFor = rewards.index(({ extra, target }) => `${extra} ${target}`)
export const rewardsOf = (extra: number, target: number) => rewardsFor(`${extra} ${target}`)
