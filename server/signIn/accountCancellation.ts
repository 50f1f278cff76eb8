import type { User } from '../world/people'
import { MANAGER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { removeFilesOfDeletedPosts } from '../files/postFiles'
import { removeUserProfilePictures } from '../files/store'
import { removeMemberAndRobots } from '../messaging/membership'
import { createActorTitleField, notifyGroup } from '../messaging/notifyGroup'
import { removeCommentsOn } from '../world/dynamicComments'
import { dynamics, dynamicsOf } from '../world/dynamics'
import { findGroupMember, groups, members, membershipsOf, membersOf } from '../world/groups'
import { locationOf, userLocations } from '../world/locations'
import { momentsOf, removeMoment } from '../world/moments'
import { friendRequests, friendRequestsFromOrTo, friendsOf, unfriend } from '../world/people'
import { fansOf, followingOf, userFollows } from '../world/userFollows'

/**
 * Removes a user from a group, and deletes the group when nobody is left. If the user owned it, the longest-serving
 * manager becomes the owner, or else the longest-serving member.
 */
function leaveGroup(user: Readonly<User>, groupId: number): void {
  const membership = findGroupMember(groupId, user.id)!
  removeMemberAndRobots(membership)
  const [successor] = membersOf(groupId).sort((one, other) => Number(other.type === MANAGER) - Number(one.type === MANAGER) || one.createtime - other.createtime)
  if (!successor)
    return void groups.remove(groupId)
  if (membership.type === OWNER) {
    members.change(successor.id, { type: OWNER })
    groups.change(groupId, { uid: successor.uid })
    notifyGroup(groupId, ACTION.groupHandedOver, { content: String(successor.uid), ...createActorTitleField(user) })
  }
  notifyGroup(groupId, ACTION.memberLeft, { content: String(user.id), ...createActorTitleField(user) })
}

/**
 * When an account is cancelled, removes the user from groups and friend lists, and deletes the user's posts and profile
 * pictures. Sent messages stay.
 */
export function deletePostsAndRelations(user: Readonly<User>): void {
  membershipsOf(user.id).forEach(({ groupId }) => leaveGroup(user, groupId))
  for (const { fid } of friendsOf(user.id)) {
    unfriend(user.id, fid)
    channel.deliver(fid, { action: ACTION.unfriended, sender: String(user.id), receiver: String(fid), timestamp: now() })
  }
  friendRequestsFromOrTo(user.id).forEach(({ id }) => friendRequests.remove(id))
  const posts = [...momentsOf(user.id), ...dynamicsOf(user.id)]
  momentsOf(user.id).forEach(removeMoment)
  for (const { id } of dynamicsOf(user.id)) {
    removeCommentsOn(id)
    dynamics.remove(id)
  }
  [...followingOf(user.id), ...fansOf(user.id)].forEach(({ id }) => userFollows.remove(id))
  const location = locationOf(user.id)
  if (location)
    userLocations.remove(location.id)
  removeFilesOfDeletedPosts(user.id, posts)
  removeUserProfilePictures(user.id)
}
