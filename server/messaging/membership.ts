import type { Group, Member } from '../world/groups'
import type { User } from '../world/people'
import type { GroupRole } from '@/wire/group'
import { MEMBER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findMember, members, robots, robotsOf } from '../world/groups'
import { areColleagues, findBlock, findFriend, nameOf, users } from '../world/people'
import { enforceReceiverLimit } from '../writeLimits'
import { subscribeToGroup, unsubscribeFromGroup } from './mailboxes'
import { createActorTitle, notifyMember, notifyMembers } from './notifyMembers'

export const serializeUserNames = (uids: number[]) => JSON.stringify(Object.fromEntries(uids.map(uid => [uid, nameOf(uid)])))

export function addMember({ id, createtime }: Pick<Group, 'id' | 'createtime'>, uid: number, type: GroupRole = MEMBER): void {
  members.add({ groupId: id, uid, alias: '', type, createtime })
  subscribeToGroup(uid, id)
}

export function removeMember({ id, groupId, uid }: Readonly<Member>): void {
  members.remove(id)
  unsubscribeFromGroup(uid, groupId)
}

/** Adds users to a group and notifies all members. */
export function addMembers(groupId: number, inviter: Readonly<User>, uids: number[]): void {
  const fresh = uids.filter(uid => users.get(uid) && !findMember(groupId, uid))
  if (!fresh.length)
    return
  notifyMembers(groupId, ACTION.membersJoined, { content: serializeUserNames(fresh), extra: String(inviter.id), ...createActorTitle(inviter) })
  for (const uid of fresh) {
    addMember({ id: groupId, createtime: now() }, uid)
    notifyMember(uid, groupId, ACTION.groupEntered, { extra: String(inviter.id), ...createActorTitle(inviter) })
  }
}

/**
 * Removes a member and the robots that this member created: nobody else may remove those, and their webhooks would
 * still receive the group's messages.
 */
export function removeMemberAndRobots(member: Readonly<Member>): void {
  const { groupId, uid } = member
  removeMember(member)
  const own = robotsOf(groupId).filter(robot => robot.uid === uid)
  own.forEach(robot => robots.remove(robot.id))
  if (own.length)
    notifyMembers(groupId, ACTION.robotsChanged)
}

/** Checks whom a user invites to a group or call: throws for strangers, and leaves out friends who have blocked the user. */
export function filterInvitees(actor: Readonly<User>, uids: number[]): number[] {
  if (uids.some(uid => !findFriend(actor.id, uid) && !areColleagues(actor.id, uid)))
    throw new Refusal('只能邀请自己的好友')
  enforceReceiverLimit(actor.id, uids.length)
  const willing = uids.filter(uid => !findBlock(uid, actor.id))
  if (uids.length && !willing.length)
    throw new Refusal('没有可以邀请的成员')
  return willing
}
