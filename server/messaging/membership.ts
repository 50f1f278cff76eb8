import type { SignedInRequest } from '../kernel'
import type { Group, Member } from '../world/groups'
import type { User } from '../world/people'
import type { GroupRole } from '@/wire/group'
import { MEMBER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findGroupMember, members, robots, robotsOf } from '../world/groups'
import { areColleagues, findBlock, findFriend, nameOf, users } from '../world/people'
import { subscribeUserToGroup, unsubscribeUserFromGroup } from './mailboxes'
import { createActorTitleField, notifyGroup, notifyGroupMember } from './notifyGroup'

export const serializeUserNames = (uids: number[]) => JSON.stringify(Object.fromEntries(uids.map(uid => [uid, nameOf(uid)])))

export function addMemberSilently({ id, createtime }: Pick<Group, 'id' | 'createtime'>, uid: number, type: GroupRole = MEMBER): void {
  members.add({ groupId: id, uid, alias: '', type, createtime })
  subscribeUserToGroup(uid, id)
}

export function removeMemberSilently({ id, groupId, uid }: Readonly<Member>): void {
  members.remove(id)
  unsubscribeUserFromGroup(uid, groupId)
}

/** Adds users to a group and notifies all members. Skips users who are in it already. */
export function addMembersAndNotify(groupId: number, inviter: Readonly<User>, uids: number[]): void {
  const newUids = uids.filter(uid => users.get(uid) && !findGroupMember(groupId, uid))
  if (!newUids.length)
    return
  notifyGroup(groupId, ACTION.membersJoined, { content: serializeUserNames(newUids), extra: String(inviter.id), ...createActorTitleField(inviter) })
  for (const uid of newUids) {
    addMemberSilently({ id: groupId, createtime: now() }, uid)
    notifyGroupMember(uid, groupId, ACTION.groupEntered, { extra: String(inviter.id), ...createActorTitleField(inviter) })
  }
}

/**
 * Removes a member and the robots that this member created: nobody else may remove those, and their webhooks would
 * still receive the group's messages. Notifies the group only about the robots, not that the member has left.
 */
export function removeMemberAndRobots(member: Readonly<Member>): void {
  const { groupId, uid } = member
  removeMemberSilently(member)
  const ownRobots = robotsOf(groupId).filter(robot => robot.uid === uid)
  ownRobots.forEach(robot => robots.remove(robot.id))
  if (ownRobots.length)
    notifyGroup(groupId, ACTION.robotsChanged)
}

/**
 * Returns the users whom a request invites to a group, without those who have blocked the actor. Throws when one of them
 * is neither a friend nor a colleague, or when nobody is left.
 */
export function getUsersToInvite({ actor, fields }: SignedInRequest): number[] {
  const invited = fields.ids('idList')
  if (invited.some(uid => !findFriend(actor.id, uid) && !areColleagues(actor.id, uid)))
    throw new Refusal('只能邀请自己的好友')
  const uids = invited.filter(uid => !findBlock(uid, actor.id))
  if (invited.length && !uids.length)
    throw new Refusal('没有可以邀请的成员')
  return uids
}
