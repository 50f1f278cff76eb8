import type { Group, Member } from '../world/groups'
import type { User } from '../world/people'
import type { Rank } from '@/wire/group'
import { MEMBER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findMember, members, robots, robotsOf } from '../world/groups'
import { areColleagues, findBlock, findFriend, nameOf, users } from '../world/people'
import { chargeReceivers } from '../writing'
import { by, tellMember, tellMembers } from './groupNews'
import { joinMailboxes, leaveMailboxes } from './queues'

export const namesOf = (uids: number[]) => JSON.stringify(Object.fromEntries(uids.map(uid => [uid, nameOf(uid)])))

export function addMember({ id, createtime }: Pick<Group, 'id' | 'createtime'>, uid: number, type: Rank = MEMBER): void {
  members.add({ groupId: id, uid, alias: '', type, createtime })
  joinMailboxes(uid, id)
}

export function removeMember({ id, groupId, uid }: Readonly<Member>): void {
  members.remove(id)
  leaveMailboxes(uid, groupId)
}

/** Takes people in. Whoever shares the group's code brings in nobody: who follows it comes alone. */
export function takeIn(groupId: number, inviter: Readonly<User>, uids: number[]): void {
  const fresh = uids.filter(uid => users.get(uid) && !findMember(groupId, uid))
  if (!fresh.length)
    return
  tellMembers(groupId, ACTION.membersJoined, { content: namesOf(fresh), extra: String(inviter.id), ...by(inviter) })
  for (const uid of fresh) {
    addMember({ id: groupId, createtime: now() }, uid)
    tellMember(uid, groupId, ACTION.groupEntered, { extra: String(inviter.id), ...by(inviter) })
  }
}

/** Takes a member out, and the robots that he has made with him: nobody else may remove them, and their webhooks would go on hearing the group. */
export function takeOut(member: Readonly<Member>): void {
  const { groupId, uid } = member
  removeMember(member)
  const own = robotsOf(groupId).filter(robot => robot.uid === uid)
  own.forEach(robot => robots.remove(robot.id))
  if (own.length)
    tellMembers(groupId, ACTION.robotsChanged)
}

/** Nobody is led to where somebody speaks whom they have shut out; that keeps no other from coming. */
export function invitees(actor: Readonly<User>, uids: number[]): number[] {
  if (uids.some(uid => !findFriend(actor.id, uid) && !areColleagues(actor.id, uid)))
    throw new Refusal('只能邀请自己的好友')
  chargeReceivers(actor.id, uids.length)
  const willing = uids.filter(uid => !findBlock(uid, actor.id))
  if (uids.length && !willing.length)
    throw new Refusal('没有可以邀请的成员')
  return willing
}
