/*
 * Connects kinds of advertisement to what they earn, by registering handlers when the module
 * loads. `startAdViewing` calls `ensureAllowed` before the advertisement; `redeemAdTicket` leads
 * to `reward` afterwards, possibly through a delayed job, so things may have changed between the
 * two.
 */
import type { User } from '../world/people'
import type { AdReward } from '@/wire/advertisement'
import { raiseMemberLimit } from '../messaging/groupLimits'
import { ensureGroupMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { linkedPartnerOf } from '../world/partners'
import { limitIncreases } from '../world/rewards'
import { wheels } from '../world/wheels'
import { registerAdRewardHandler } from './advertisements'
import { checkInAndRewardStreak, hasAdTaskLeft, rewardTaskAdView } from './tasks'
import { addSpinsForAd, ensureCanEarnAdSpins } from './wheel'

function ensureOwnReward(isOwn: boolean): void {
  if (!isOwn)
    throw new Refusal('奖励已失效')
}

registerAdRewardHandler('group', {
  ensureAllowed: ({ id }, { userId }) => ensureOwnReward(userId === String(id)),
  reward: ({ id }) => void limitIncreases.add({ slot: 'group', target: id }),
})

registerAdRewardHandler('members', {
  ensureAllowed: ({ id }, { extra }) => void ensureGroupMember(id, Number(extra)),
  reward: (_, { extra }) => raiseMemberLimit(Number(extra)),
})

/**
 * Treats another user's wheel like a missing one, so that `extra` can't send spins to it.
 */
const findOwnWheel = ({ id }: Readonly<User>, { extra }: AdReward) => {
  const wheel = wheels.get(Number(extra))
  return wheel?.uid === id ? wheel : undefined
}
registerAdRewardHandler('wheel', {
  ensureAllowed(actor, reward) {
    const wheel = findOwnWheel(actor, reward)
    if (!wheel)
      throw new Refusal('奖励已失效')
    ensureCanEarnAdSpins(wheel)
  },
  // Looks the wheel up again and skips the reward without an error if there is none, because a
  // delayed job has no request to refuse.
  reward: (actor, reward) => {
    const wheel = findOwnWheel(actor, reward)
    if (wheel)
      addSpinsForAd(wheel)
  },
})

registerAdRewardHandler('task', {
  ensureAllowed({ id }, { userId, extra = '' }) {
    ensureOwnReward(linkedPartnerOf('kvt', id)?.username === userId)
    if (!hasAdTaskLeft(id, extra))
      throw new Refusal('今天的广告已看完，明天再来吧')
  },
  // `rewardTaskAdView` checks the limits again, and records the view even if it earns nothing.
  reward: ({ id }, { extra = '' }) => rewardTaskAdView(id, extra),
})

registerAdRewardHandler('signIn', {
  ensureAllowed: ({ userKey }, { userId }) => ensureOwnReward(userKey === userId),
  // Passes on the start time, so that an advertisement running past midnight counts for the day it
  // began.
  reward: ({ id }, _, began) => checkInAndRewardStreak(id, began),
})
