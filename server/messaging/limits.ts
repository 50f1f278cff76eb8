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
  const [reward] = rewardsOf('group', actor.id)
  if (!reward || nowCount >= upCount)
    throw new Refusal(`最多创建${reward ? upCount : FREE_GROUPS}个群聊`)
  rewards.remove(reward.id)
}

/** How many members a group may have by what was watched for it */
const earned = (groupId: number) => Math.max(FREE_MEMBERS, ...rewardsOf('members', groupId).map(({ upTo = 0 }) => upTo))

/** Counts from those who are there: a group may have grown before its owner's membership ended. */
export const earnPlaces = (groupId: number): void =>
  void rewards.add({ slot: 'members', target: groupId, upTo: Math.max(earned(groupId), membersOf(groupId).length) + MEMBERS_PER_REWARD })

export function mayGrow(groupId: number, count: number): void {
  const { isPopUp, nowCount, upCount } = memberLimit(groupId, count)
  const most = isPopUp ? Math.min(upCount, earned(groupId)) : LARGEST_GROUP
  if (nowCount + count > most)
    throw new Refusal(`群成员最多${most}人`)
}
