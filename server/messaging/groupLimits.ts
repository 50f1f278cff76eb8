import type { User } from '../world/people'
import type { GroupLimit } from '@/wire/group'
import { Refusal } from '../refusal'
import { groups, membersOf, robotsOf } from '../world/groups'
import { users } from '../world/people'
import { groupCreationLimitIncreasesOf, limitIncreases, memberLimitIncreasesOf } from '../world/rewards'

/**
 * Without a membership, a user may own `FREE_GROUPS` groups with `FREE_MEMBERS` members each. Watched advertisements
 * raise that up to the limits `…_WITH_ADS`. With a membership, only `MAX_MEMBERS` applies.
 */
const FREE_GROUPS = 10
const MAX_GROUPS_WITH_ADS = 12
const FREE_MEMBERS = 200
const MAX_MEMBERS_WITH_ADS = 500
const MAX_MEMBERS = 5000

/**
 * How many more members a watched advertisement allows. The text in `pages/album/FreeLimitGate.vue` contains this
 * number, too.
 */
const MEMBERS_PER_REWARD = 5

/** Every member's app loads all robots of a group when it starts. */
const MAX_ROBOTS = 20

const countOwnedGroups = (uid: number) => groups.all().filter(group => group.uid === uid).length

/**
 * Whether the user may create another group. `isPopUp`: the user must watch an advertisement first. An advertisement
 * watched earlier still counts if no group was created with it.
 */
export function groupCreationLimitStatusOf({ id, isVip }: Readonly<User>): GroupLimit {
  const nowCount = countOwnedGroups(id)
  return { isPopUp: !isVip && nowCount >= FREE_GROUPS && !groupCreationLimitIncreasesOf(id).length, nowCount, upCount: MAX_GROUPS_WITH_ADS }
}

/**
 * Called before a group is created. Each group beyond the free ones uses up one watched advertisement. Throws when the
 * user may not create another group, or not one with so many members.
 */
export function consumeGroupCreationAllowance(actor: Readonly<User>, memberCount: number): void {
  const maxMembers = actor.isVip ? MAX_MEMBERS : FREE_MEMBERS
  if (memberCount > maxMembers)
    throw new Refusal(`群成员最多${maxMembers}人`)
  const nowCount = countOwnedGroups(actor.id)
  if (actor.isVip || nowCount < FREE_GROUPS)
    return
  const [reward] = groupCreationLimitIncreasesOf(actor.id)
  if (!reward || nowCount >= MAX_GROUPS_WITH_ADS)
    throw new Refusal(`最多创建${reward ? MAX_GROUPS_WITH_ADS : FREE_GROUPS}个群聊`)
  limitIncreases.remove(reward.id)
}

/** The maximum number of members that a group has earned by watched advertisements, or else the free one */
const earnedMemberLimit = (groupId: number) => Math.max(FREE_MEMBERS, ...memberLimitIncreasesOf(groupId).map(({ upTo = 0 }) => upTo))

const hasOwnerMembership = (groupId: number) => !!users.get(groups.get(groupId)?.uid ?? 0)?.isVip

/** Whether `count` more members may join the group: `isPopUp` if another advertisement must be watched first. */
export function memberLimitStatusAfterAdding(groupId: number, count: number): GroupLimit {
  const nowCount = membersOf(groupId).length
  const hasMembership = hasOwnerMembership(groupId)
  return { isPopUp: !hasMembership && nowCount + count > earnedMemberLimit(groupId), nowCount, upCount: hasMembership ? MAX_MEMBERS : MAX_MEMBERS_WITH_ADS }
}

/**
 * Raises the group's member limit for a watched advertisement. Counts from the present size: the group may have
 * outgrown the free limit while its owner had a membership.
 */
export const raiseMemberLimit = (groupId: number): void =>
  void limitIncreases.add({ slot: 'members', target: groupId, upTo: Math.max(earnedMemberLimit(groupId), membersOf(groupId).length) + MEMBERS_PER_REWARD })

export function ensureWithinMemberLimit(groupId: number, count: number): void {
  const memberLimit = hasOwnerMembership(groupId) ? MAX_MEMBERS : Math.min(MAX_MEMBERS_WITH_ADS, earnedMemberLimit(groupId))
  if (membersOf(groupId).length + count > memberLimit)
    throw new Refusal(`群成员最多${memberLimit}人`)
}

export function ensureCanAddRobot(groupId: number): void {
  if (robotsOf(groupId).length >= MAX_ROBOTS)
    throw new Refusal(`群机器人最多${MAX_ROBOTS}个`)
}
