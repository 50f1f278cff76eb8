import type { User } from '../world/people'
import type { AdReward } from '@/wire/advertisement'
import { POINTS } from '@/wire/bank'
import { couponKinds, giveCoupon } from '../bank/coupons'
import { movePoints } from '../bank/points'
import { earnPlaces } from '../messaging/limits'
import { mustBeMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { boundPartner } from '../world/partners'
import { rewards } from '../world/rewards'
import { wheels } from '../world/wheels'
import { rewardWatched } from './advertisements'
import { isTaskLeft, signDay, watchTask } from './tasks'
import { mayWatch, rewardSpins } from './wheel'

function mustBeOwn(isOwn: boolean): void {
  if (!isOwn)
    throw new Refusal('奖励已失效')
}

rewardWatched('group', {
  allows: ({ id }, { userId }) => mustBeOwn(userId === String(id)),
  reward: ({ id }) => void rewards.add({ slot: 'group', target: id }),
})

rewardWatched('members', {
  allows: ({ id }, { extra }) => void mustBeMember(id, Number(extra)),
  reward: (_, { extra }) => earnPlaces(Number(extra)),
})

const wheelFor = ({ id }: Readonly<User>, { extra }: AdReward) => {
  const wheel = wheels.get(Number(extra))
  return wheel?.uid === id ? wheel : undefined
}
rewardWatched('wheel', {
  allows(actor, reward) {
    const wheel = wheelFor(actor, reward)
    if (!wheel)
      throw new Refusal('奖励已失效')
    mayWatch(wheel)
  },
  reward: (actor, reward) => {
    const wheel = wheelFor(actor, reward)
    if (wheel)
      rewardSpins(wheel)
  },
})

rewardWatched('task', {
  allows({ id }, { userId, extra = '' }) {
    mustBeOwn(boundPartner('kvt', id)?.username === userId)
    if (!isTaskLeft(id, extra))
      throw new Refusal('今天的广告已看完，明天再来吧')
  },
  reward: ({ id }, { extra = '' }) => {
    const earned = watchTask(id, extra)
    if (earned)
      movePoints(id, earned, { kind: POINTS.other, title: '看广告领工分' })
  },
})

/** What seven days in a row are worth */
const TRAIN = 1
const OFF_THE_FARE = 1

rewardWatched('signIn', {
  allows: ({ userKey }, { userId }) => mustBeOwn(userKey === userId),
  reward: (actor, _, began) => {
    const coupon = signDay(actor.id, began) && couponKinds.all().find(({ type, couponType }) => type === TRAIN && couponType === OFF_THE_FARE)
    if (coupon)
      giveCoupon(actor.id, coupon.id)
  },
})
