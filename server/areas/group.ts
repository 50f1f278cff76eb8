/*
 * Creates, displays, changes, hands over and disbands groups. Handlers that change an existing
 * group get it through one of two lookups, which throw unless the user is an administrator or the
 * owner, so a group is only changed after that check. Most changes are stored first and then
 * announced to the group; disbanding works the other way round. Ownership is recorded both in the
 * group and in the member's type, and the two must agree.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Group } from '../world/groups'
import type { GroupInfo } from '@/wire/group'
import { MAX_NOTICE_LENGTH, MEMBER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { consumeGroupCreationAllowance } from '../messaging/groupLimits'
import { signGroupInvitation } from '../messaging/invitations'
import { addMembersAndNotify, addMemberSilently, getUsersToInvite, removeMemberSilently } from '../messaging/membership'
import { createActorTitleField, notifyGroup } from '../messaging/notifyGroup'
import { Refusal } from '../refusal'
import { findGroupMember, groups, isGroupAdmin, members, membersOf, robots, robotsOf } from '../world/groups'
import { createGroupMemberPage, listAppointedGroupManagers } from '../world/memberList'

const FIRST_PAGE_SIZE = 20

/**
 * Throws the same refusal for an unknown group as for a user without the right to manage it.
 * `name` is the request field with the group's id, which one route calls `groupId`.
 */
function getAdministeredGroup({ actor, fields }: SignedInRequest, name = 'id'): Readonly<Group> {
  const group = groups.get(fields.number(name))
  if (!group || !isGroupAdmin(actor.id, group.id))
    throw new Refusal('只有群主和管理员可以操作')
  return group
}

function getOwnedGroup({ actor, fields }: SignedInRequest): Readonly<Group> {
  const group = groups.get(fields.number('id'))
  // Also covers an unknown group: its `uid` is undefined and never equals the user's id.
  if (group?.uid !== actor.id)
    throw new Refusal('只有群主可以操作')
  return group
}

export function groupRoutes(route: Routes) {
  route.once.post('/group', (request): number => {
    const { actor, fields } = request
    const uids = getUsersToInvite(request)
    const name = fields.requiredLine('name', '群名称不能为空')
    // Counts the creator as well, so inviting three users uses up four. Like the checks above,
    // this comes before anything is stored, so a refusal leaves no group behind.
    consumeGroupCreationAllowance(actor, uids.length + 1)
    const createtime = now()
    const group = groups.add({ uid: actor.id, name, notice: '', state: 0, allowjoin: 0, createtime })
    // The creator joins first and without a notice; the invited users are then added in the
    // creator's name, with one.
    addMemberSilently(group, actor.id, OWNER)
    addMembersAndNotify(group.id, actor, uids)
    // Leaves the new id for `route.once`; the `get` option below finds something for that id only
    // while the user is a member.
    request.created = group.id
    return group.id
  }, { get: (id, { actor }) => findGroupMember(id, actor.id) })
  /** Returns a group with its first members and its managers; null to users who aren't members. */
  route.get('/group/:id', ({ actor, fields }): Required<GroupInfo> | null => {
    const group = groups.get(fields.number('id'))
    if (!group || !findGroupMember(group.id, actor.id))
      return null
    return {
      ...group,
      memberPage: createGroupMemberPage(group.id, 0, FIRST_PAGE_SIZE),
      manageList: listAppointedGroupManagers(group.id),
      robotList: robotsOf(group.id),
      mark: signGroupInvitation(group.id, actor.id),
    }
  })

  // `receiver` is the user who changed the name or notice, so that their own app displays no unread badge for it.
  route.patch('/group/:id/name', (request) => {
    const name = request.fields.requiredLine('name', '群名称不能为空')
    // The right to manage the group is checked while the arguments are evaluated, so before
    // `change` runs.
    const { id } = groups.change(getAdministeredGroup(request).id, { name })
    notifyGroup(id, ACTION.groupRenamed, { content: name, receiver: String(request.actor.id), ...createActorTitleField(request.actor) })
  })
  route.post('/group/notice/add', (request) => {
    const notice = request.fields.text('text')
    // Counts UTF-16 units, so an emoji may count as two; a notice of exactly the maximum length is
    // accepted.
    if (notice.length > MAX_NOTICE_LENGTH)
      throw new Refusal(`群公告不能超过${MAX_NOTICE_LENGTH}个字`)
    const { id } = groups.change(getAdministeredGroup(request, 'groupId').id, { notice })
    notifyGroup(id, ACTION.groupAnnounced, { content: notice, receiver: String(request.actor.id), ...createActorTitleField(request.actor) })
  })

  // Builds the handlers for both routes below, so that the stored state and the action announced
  // to the group are chosen together.
  const mute = (state: number, action: string) => (request: SignedInRequest) => {
    const { id } = groups.change(getAdministeredGroup(request).id, { state })
    notifyGroup(id, action)
  }
  route.post('/group/block/:id', mute(1, ACTION.groupMuted))
  route.delete('/group/block/:id', mute(0, ACTION.groupUnmuted))

  const allowJoining = (allowjoin: number) => (request: SignedInRequest) => {
    groups.change(getAdministeredGroup(request).id, { allowjoin })
  }
  // 0 allows joining and is what a new group starts with, so POST stores 0 and DELETE stores 1.
  // Members aren't notified of this change.
  route.post('/group/allowed/:id', allowJoining(0))
  route.delete('/group/allowed/:id', allowJoining(1))

  route.post('/group/transfer/:id', (request) => {
    const { id, uid } = getOwnedGroup(request)
    const newOwner = findGroupMember(id, request.fields.number('uid'))
    // The new owner must already be a member, and can't be the present owner.
    if (!newOwner || newOwner.uid === uid)
      throw new Refusal('请选择新群主')
    // All three changes belong together: the old owner becomes a plain member, the new one gets
    // the owner's type, and the group points to them. Leaving out the last would let the old owner
    // still pass `getOwnedGroup`.
    members.change(findGroupMember(id, uid)!.id, { type: MEMBER })
    members.change(newOwner.id, { type: OWNER })
    groups.change(id, { uid: newOwner.uid })
    notifyGroup(id, ACTION.groupHandedOver, { content: String(newOwner.uid), ...createActorTitleField(request.actor) })
  })
  route.delete('/group/:id', (request) => {
    const { id } = getOwnedGroup(request)
    // Announces the end while the group still has members; after the next step there would be
    // nobody left to notify.
    notifyGroup(id, ACTION.groupDisbanded, createActorTitleField(request.actor), request.session)
    membersOf(id).forEach(removeMemberSilently)
    robotsOf(id).forEach(robot => robots.remove(robot.id))
    // The group itself goes last, after its members and robots, so that none of their records
    // remain without a group.
    groups.remove(id)
  })
}
