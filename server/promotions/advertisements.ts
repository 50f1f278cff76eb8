import type { Stored } from '../world/collection'
import type { User } from '../world/people'
import type { AdReward, AdSlot } from '@/wire/advertisement'
import { randomUUID } from 'node:crypto'
import { SHORTEST_AD_MS } from '@/wire/advertisement'
import { due, now } from '../clock'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'
import { users } from '../world/people'

/** An advertisement that somebody has begun to watch */
interface Viewing extends Stored, AdReward {
  uid: number
  ticket: string
  began: number
}

const viewings = collection<Viewing>('viewings')
const viewingsBy = viewings.index(({ ticket }) => ticket)
const viewingsOf = viewings.index(({ uid }) => uid)

interface Slot {
  /** Refuses what can't be rewarded, before anybody watches it for nothing. */
  allows?: (actor: Readonly<User>, reward: AdReward) => void
  reward: (actor: Readonly<User>, reward: AdReward, began: number) => void
}

const slots = new Map<AdSlot, Slot>()
export const rewardWatched = (slot: AdSlot, how: Slot) => void slots.set(slot, how)

/** The word of who shows advertisements may take its time; for trying things out. */
export const adService = { delay: 0 }

const rewarded = due('advertisementWatched', ({ uid, began, ...reward }: AdReward & Pick<Viewing, 'uid' | 'began'>) => {
  const actor = users.get(uid)
  if (actor)
    slots.get(reward.slot)?.reward(actor, reward, began)
})

export function beginViewing(actor: Readonly<User>, reward: AdReward): string {
  slots.get(reward.slot)?.allows?.(actor, reward)
  // Nobody watches two at a time.
  viewingsOf(actor.id).forEach(({ id }) => viewings.remove(id))
  return viewings.add({ ...reward, uid: actor.id, ticket: randomUUID(), began: now() }).ticket
}

/** Counts once, and only what was watched to its end. */
export function endViewing(actor: Readonly<User>, ticket: string): void {
  const viewing = viewingsBy(ticket).find(({ uid }) => uid === actor.id)
  if (!viewing)
    throw new Refusal('奖励已失效')
  if (now() - viewing.began < SHORTEST_AD_MS)
    throw new Refusal('广告未观看完毕')
  const { slot, userId, extra, began } = viewing
  viewings.remove(viewing.id)
  if (adService.delay)
    rewarded.at(now() + adService.delay, { uid: actor.id, slot, userId, extra, began })
  else
    slots.get(slot)?.reward(actor, { slot, userId, extra }, began)
}
