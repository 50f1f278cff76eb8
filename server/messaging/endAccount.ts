/*
 * Takes a user out of everything shared with others and deletes what was his own. removeUserData
 * goes through groups, friends, posts, follows, location, shops and files in turn, and leaveGroup
 * settles one group, including who owns it next. The user's own record isn't removed here.
 */
import type { User } from '../world/people'
import { MANAGER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { removeProfilePicturesOf } from '../files/store'
import { removeMerchantsOf } from '../merchants/removeMerchants'
import { closeShopsOf } from '../shop/closing'
import { removeCommentsOn } from '../world/dynamicComments'
import { dynamics, dynamicsOf } from '../world/dynamics'
import { findMember, groups, members, membershipsOf, membersOf } from '../world/groups'
import { locationOf, userLocations } from '../world/locations'
import { momentsOf, removeMoment } from '../world/moments'
import { friendRequests, friendRequestsOf, friendsOf, unfriend } from '../world/people'
import { fansOf, followingOf, userFollows } from '../world/userFollows'
import { removeMemberAndRobots } from './membership'
import { createActorTitle, notifyMembers } from './notifyMembers'

/** When the owner leaves, the longest-serving manager becomes the owner, or else the longest-serving member. */
function leaveGroup(user: Readonly<User>, groupId: number): void {
  // Can't be missing, because the caller takes groupId from the user's own memberships. Its type
  // is needed again after the removal.
  const own = findMember(groupId, user.id)!
  // Comes before the choice of a successor, so that the leaving owner can't be chosen.
  removeMemberAndRobots(own)
  // A manager who joined at 50 comes before a member who joined at 10; between two managers, the
  // smaller createtime wins.
  const [next] = membersOf(groupId).sort((one, other) => Number(other.type === MANAGER) - Number(one.type === MANAGER) || one.createtime - other.createtime)
  if (!next)
    return void groups.remove(groupId)
  if (own.type === OWNER) {
    // Ownership is recorded twice, in the member's type and in the group's uid, and both must
    // change together.
    members.change(next.id, { type: OWNER })
    groups.change(groupId, { uid: next.uid })
    notifyMembers(groupId, ACTION.groupHandedOver, { content: String(next.uid), ...createActorTitle(user) })
  }
  notifyMembers(groupId, ACTION.memberLeft, { content: String(user.id), ...createActorTitle(user) })
}

/**
 * When an account is cancelled, removes the user from groups and friend lists, and deletes the user's posts, shops and
 * files. Sent messages stay.
 */
export function removeUserData(user: Readonly<User>): void {
  membershipsOf(user.id).forEach(({ groupId }) => leaveGroup(user, groupId))
  for (const { fid } of friendsOf(user.id)) {
    unfriend(user.id, fid)
    channel.deliver(fid, { action: ACTION.unfriended, sender: String(user.id), receiver: String(fid), timestamp: now() })
  }
  friendRequestsOf(user.id).forEach(({ id }) => friendRequests.remove(id))
  momentsOf(user.id).forEach(removeMoment)
  for (const { id } of dynamicsOf(user.id)) {
    removeCommentsOn(id)
    dynamics.remove(id)
  }
  // Covers both directions: whom the user follows and who follows him.
  [...followingOf(user.id), ...fansOf(user.id)].forEach(({ id }) => userFollows.remove(id))
  const point = locationOf(user.id)
  if (point)
    userLocations.remove(point.id)
  closeShopsOf(user.id)
  removeMerchantsOf(user.id)
  removeProfilePicturesOf(user.id)
}
