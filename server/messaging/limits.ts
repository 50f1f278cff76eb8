import type { User } from '../world/people'
import type { GroupLimit } from '@/wire/group'
import { Refusal } from '../refusal'
import { groups, membersOf } from '../world/groups'
import { users } from '../world/people'
import { rewards, rewardsOf } from '../world/rewards'

/** So much is free; advertisements lead on from there, a membership has no limit but what a group can hold. */
const FREE_GROUPS = 10
const MOST_GROUPS = 12
const FREE_MEMBERS = 200
const MOST_MEMBERS = 500
const LARGEST_GROUP = 5000

export const REWARD = { group: 1, members: 2 }
const MEMBERS_PER_REWARD = 5

const ownedBy = (uid: number) => groups.all().filter(group => group.uid === uid).length

export function groupLimit({ id, isVip }: Readonly<User>): GroupLimit {
  const nowCount = ownedBy(id)
  return { isPopUp: !isVip && nowCount >= FREE_GROUPS, nowCount, upCount: MOST_GROUPS }
}

export function memberLimit(groupId: number, count: number): GroupLimit {
  const nowCount = membersOf(groupId).length
  const isFree = users.get(groups.get(groupId)?.uid ?? 0)?.isVip
  return { isPopUp: !isFree && nowCount + count > FREE_MEMBERS, nowCount, upCount: isFree ? LARGEST_GROUP : MOST_MEMBERS }
}

/** Beyond the free ones each group takes an advertisement. */
export function mayCreateGroup(actor: Readonly<User>): void {
  const { isPopUp, nowCount, upCount } = groupLimit(actor)
  if (!isPopUp)
    return
  const [reward] = rewardsOf(REWARD.group, actor.id)
  if (!reward || nowCount >= upCount)
    throw new Refusal(`最多创建${reward ? upCount : FREE_GROUPS}个群聊`)
  rewards.remove(reward.id)
}

export function mayGrow(groupId: number, count: number): void {
  const { isPopUp, nowCount, upCount } = memberLimit(groupId, count)
  const earned = FREE_MEMBERS + MEMBERS_PER_REWARD * rewardsOf(REWARD.members, groupId).length
  const most = isPopUp ? Math.min(upCount, earned) : LARGEST_GROUP
  if (nowCount + count > most)
    throw new Refusal(`群成员最多${most}人`)
}
