import type { User } from '../world/people'
import type { AdReward } from '@/wire/advertisement'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { couponKinds, giveCoupon } from '../bank/coupons'
import { changePoints } from '../bank/points'
import { raiseMemberLimit } from '../messaging/groupLimits'
import { ensureMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { linkedPartnerOf } from '../world/partners'
import { unusedRewards } from '../world/rewards'
import { wheels } from '../world/wheels'
import { registerAdReward } from './advertisements'
import { checkIn, hasAdTaskLeft, recordTaskAdView } from './tasks'
import { addAdSpins, ensureAdEarnsSpins } from './wheel'

function ensureOwn(isOwn: boolean): void {
  if (!isOwn)
    throw new Refusal('奖励已失效')
}

registerAdReward('group', {
  ensureAllowed: ({ id }, { userId }) => ensureOwn(userId === String(id)),
  reward: ({ id }) => void unusedRewards.add({ slot: 'group', target: id }),
})

registerAdReward('members', {
  ensureAllowed: ({ id }, { extra }) => void ensureMember(id, Number(extra)),
  reward: (_, { extra }) => raiseMemberLimit(Number(extra)),
})

const wheelFor = ({ id }: Readonly<User>, { extra }: AdReward) => {
  const wheel = wheels.get(Number(extra))
  return wheel?.uid === id ? wheel : undefined
}
registerAdReward('wheel', {
  ensureAllowed(actor, reward) {
    const wheel = wheelFor(actor, reward)
    if (!wheel)
      throw new Refusal('奖励已失效')
    ensureAdEarnsSpins(wheel)
  },
  reward: (actor, reward) => {
    const wheel = wheelFor(actor, reward)
    if (wheel)
      addAdSpins(wheel)
  },
})

registerAdReward('task', {
  ensureAllowed({ id }, { userId, extra = '' }) {
    ensureOwn(linkedPartnerOf('kvt', id)?.username === userId)
    if (!hasAdTaskLeft(id, extra))
      throw new Refusal('今天的广告已看完，明天再来吧')
  },
  reward: ({ id }, { extra = '' }) => {
    const earned = recordTaskAdView(id, extra)
    if (earned)
      changePoints(id, earned, { kind: POINTS_CATEGORIES.other, title: '看广告领工分' })
  },
})

/** The reward for seven check-ins in a row: a train coupon */
const TRAIN = 1
const OFF_THE_FARE = 1

registerAdReward('signIn', {
  ensureAllowed: ({ userKey }, { userId }) => ensureOwn(userKey === userId),
  reward: (actor, _, began) => {
    const coupon = checkIn(actor.id, began) && couponKinds.all().find(({ type, couponType }) => type === TRAIN && couponType === OFF_THE_FARE)
    if (coupon)
      giveCoupon(actor.id, coupon.id)
  },
})
