import type { Stored } from '../world/collection'
import type { User } from '../world/people'
import type { AdReward, AdSlot } from '@/wire/advertisement'
import { randomUUID } from 'node:crypto'
import { MIN_AD_MS } from '@/wire/advertisement'
import { defineDelayedJob, now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { users } from '../world/people'

/** An advertisement that a user has started to watch and got no reward for yet */
interface AdViewing extends Stored, AdReward {
  uid: number
  ticket: string
  began: number
}

const viewings = defineCollection<AdViewing>('viewings')
const viewingsByTicket = viewings.index(({ ticket }) => ticket)
const viewingsOf = viewings.index(({ uid }) => uid)

interface AdSlotHandler {
  /** Runs before the user starts to watch; throws when the advertisement would earn nothing. */
  ensureAllowed?: (actor: Readonly<User>, reward: AdReward) => void
  reward: (actor: Readonly<User>, reward: AdReward, began: number) => void
}

const slotHandlers = new Map<AdSlot, AdSlotHandler>()
export const registerAdRewardHandler = (slot: AdSlot, handler: AdSlotHandler) => void slotHandlers.set(slot, handler)

/**
 * Settings of the simulated advertising service: how long after an advertisement its reward arrives, set under `/dev`
 */
export const adService = { delayMs: 0 }

const delayedReward = defineDelayedJob('advertisementWatched', ({ uid, began, ...reward }: AdReward & Pick<AdViewing, 'uid' | 'began'>) => {
  const actor = users.get(uid)
  if (actor)
    slotHandlers.get(reward.slot)?.reward(actor, reward, began)
})

export function startAdViewing(actor: Readonly<User>, reward: AdReward): string {
  slotHandlers.get(reward.slot)?.ensureAllowed?.(actor, reward)
  // Starting an advertisement ends the one before: no reward for watching several at the same time.
  viewingsOf(actor.id).forEach(({ id }) => viewings.remove(id))
  return viewings.add({ ...reward, uid: actor.id, ticket: randomUUID(), began: now() }).ticket
}

/** Rewards a user for an advertisement. Throws if it wasn't watched to the end or was rewarded already. */
export function redeemAdTicket(actor: Readonly<User>, ticket: string): void {
  const viewing = viewingsByTicket(ticket).find(({ uid }) => uid === actor.id)
  if (!viewing)
    throw new Refusal('奖励已失效')
  if (now() - viewing.began < MIN_AD_MS)
    throw new Refusal('广告未观看完毕')
  const { slot, userId, extra, began } = viewing
  viewings.remove(viewing.id)
  if (adService.delayMs)
    delayedReward.scheduleAt(now() + adService.delayMs, { uid: actor.id, slot, userId, extra, began })
  else
    slotHandlers.get(slot)?.reward(actor, { slot, userId, extra }, began)
}
