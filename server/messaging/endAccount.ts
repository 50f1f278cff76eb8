import type { User } from '../world/people'
import { MANAGER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { dropFilesOf } from '../files/store'
import { removeStoresOf } from '../merchants/closing'
import { closeShopsOf } from '../shop/closing'
import { removeCommentsOn } from '../world/dynamicComments'
import { dynamics, dynamicsOf } from '../world/dynamics'
import { findMember, groups, members, membershipsOf, membersOf } from '../world/groups'
import { momentsOf, removeMoment } from '../world/moments'
import { friendsOf, requests, requestsOf, unfriend } from '../world/people'
import { fansOf, followedBy, relations } from '../world/relations'
import { pointOf, points } from '../world/whereabouts'
import { by, tellMembers } from './groupNews'
import { takeOut } from './membership'

/** A group whose owner goes is led by the manager, or else the member, who has been there for the longest. */
function leaveGroup(user: Readonly<User>, groupId: number): void {
  const own = findMember(groupId, user.id)!
  takeOut(own)
  const [next] = membersOf(groupId).sort((one, other) => Number(other.type === MANAGER) - Number(one.type === MANAGER) || one.createtime - other.createtime)
  if (!next)
    return void groups.remove(groupId)
  if (own.type === OWNER) {
    members.change(next.id, { type: OWNER })
    groups.change(groupId, { uid: next.uid })
    tellMembers(groupId, ACTION.groupHandedOver, { content: String(next.uid), ...by(user) })
  }
  tellMembers(groupId, ACTION.memberLeft, { content: String(user.id), ...by(user) })
}

/** Nothing of a user stays with others when the account ends but what was said to them. */
export function leaveEverybody(user: Readonly<User>): void {
  membershipsOf(user.id).forEach(({ groupId }) => leaveGroup(user, groupId))
  for (const { fid } of friendsOf(user.id)) {
    unfriend(user.id, fid)
    channel.deliver(fid, { action: ACTION.unfriended, sender: String(user.id), receiver: String(fid), timestamp: now() })
  }
  requestsOf(user.id).forEach(({ id }) => requests.remove(id))
  momentsOf(user.id).forEach(removeMoment)
  for (const { id } of dynamicsOf(user.id)) {
    removeCommentsOn(id)
    dynamics.remove(id)
  }
  [...followedBy(user.id), ...fansOf(user.id)].forEach(({ id }) => relations.remove(id))
  const point = pointOf(user.id)
  if (point)
    points.remove(point.id)
  closeShopsOf(user.id)
  removeStoresOf(user.id)
  dropFilesOf(user.id)
}
