import type { Stored } from '../world/collection'
import type { User } from '../world/people'
import type { AdReward, AdSlot } from '@/wire/advertisement'
import { randomUUID } from 'node:crypto'
import { MIN_AD_MS } from '@/wire/advertisement'
import { defineScheduledJob, now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { users } from '../world/people'

/** An advertisement that a user is watching */
interface AdViewing extends Stored, AdReward {
  uid: number
  ticket: string
  began: number
}

const viewings = defineCollection<AdViewing>('viewings')
const viewingsBy = viewings.index(({ ticket }) => ticket)
const viewingsOf = viewings.index(({ uid }) => uid)

interface AdSlotHandler {
  /** Throws when watching would earn nothing, before the user starts. */
  ensureAllowed?: (actor: Readonly<User>, reward: AdReward) => void
  reward: (actor: Readonly<User>, reward: AdReward, began: number) => void
}

const slotHandlers = new Map<AdSlot, AdSlotHandler>()
export const registerAdReward = (slot: AdSlot, handler: AdSlotHandler) => void slotHandlers.set(slot, handler)

/** How long the advertising service takes to report a watched advertisement, for trying things out */
export const adService = { delay: 0 }

const delayedReward = defineScheduledJob('advertisementWatched', ({ uid, began, ...reward }: AdReward & Pick<AdViewing, 'uid' | 'began'>) => {
  const actor = users.get(uid)
  if (actor)
    slotHandlers.get(reward.slot)?.reward(actor, reward, began)
})

export function startAd(actor: Readonly<User>, reward: AdReward): string {
  slotHandlers.get(reward.slot)?.ensureAllowed?.(actor, reward)
  // A user watches one advertisement at a time.
  viewingsOf(actor.id).forEach(({ id }) => viewings.remove(id))
  return viewings.add({ ...reward, uid: actor.id, ticket: randomUUID(), began: now() }).ticket
}

/** Rewards a user for an advertisement; throws when it wasn't watched to the end, or was rewarded already. */
export function rewardFinishedAd(actor: Readonly<User>, ticket: string): void {
  const viewing = viewingsBy(ticket).find(({ uid }) => uid === actor.id)
  if (!viewing)
    throw new Refusal('奖励已失效')
  if (now() - viewing.began < MIN_AD_MS)
    throw new Refusal('广告未观看完毕')
  const { slot, userId, extra, began } = viewing
  viewings.remove(viewing.id)
  if (adService.delay)
    delayedReward.scheduleAt(now() + adService.delay, { uid: actor.id, slot, userId, extra, began })
  else
    slotHandlers.get(slot)?.reward(actor, { slot, userId, extra }, began)
}
