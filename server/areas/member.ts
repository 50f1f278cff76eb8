/*
 * Lets users list, invite, remove and rename group members, join by invitation code, leave, and
 * appoint managers. The handlers that change something follow one order: check the rights of the
 * actor and the limits, change the stored memberships, then notify. A refusal is thrown before the
 * first change, so a refused request leaves the group as it was. Memberships are looked up by
 * group and user, but changed by the id of their own record.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { GroupLimit, GroupMember, MemberPage } from '@/wire/group'
import { MANAGER, MAX_GROUP_MANAGERS, MEMBER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { ensureWithinMemberLimit, groupCreationLimitStatusOf, memberLimitStatusAfterAdding } from '../messaging/groupLimits'
import { isValidGroupInvitationSignature } from '../messaging/invitations'
import { addMembersAndNotify, getUsersToInvite, removeMemberAndRobots, serializeUserNames } from '../messaging/membership'
import { createActorTitleField, notifyGroup, notifyGroupMember } from '../messaging/notifyGroup'
import { ensureGroupMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { findGroupMember, groups, isGroupAdmin, members, membersOf } from '../world/groups'
import { createGroupMemberPage, listAppointedGroupManagers } from '../world/memberList'

const JOINING_CLOSED = 1

function ensureOpenForJoining(groupId: number): void {
  // An unknown group and a banned one get the same answer. This check comes first because the next
  // one reads the group without testing for undefined.
  if (!groups.get(groupId) || groups.get(groupId)!.banned)
    throw new Refusal('群聊不存在')
  if (groups.get(groupId)!.allowjoin === JOINING_CLOSED)
    throw new Refusal('该群不允许加人')
}

function removeMembers({ actor, fields }: SignedInRequest): void {
  const groupId = fields.number('groupId')
  // Ids of people who aren't in the group become empty arrays and drop out, so they don't block
  // the removal of the others.
  const removed = fields.ids('idList').flatMap(uid => findGroupMember(groupId, uid) ?? [])
  const isOwner = groups.get(groupId)?.uid === actor.id
  // The owner may remove anybody but themselves; other admins may remove plain members only. One
  // forbidden person refuses the whole request: if a manager names a member and another manager,
  // both stay.
  const mayRemoveAll = removed.every(({ uid, type }) => uid !== actor.id && (isOwner || type === MEMBER))
  if (!isGroupAdmin(actor.id, groupId) || !mayRemoveAll)
    throw new Refusal('无权移除该成员')
  for (const member of removed) {
    removeMemberAndRobots(member)
    notifyGroupMember(member.uid, groupId, ACTION.groupLost, createActorTitleField(actor))
  }
  notifyGroup(groupId, ACTION.membersRemoved, { content: removed.map(({ uid }) => uid).join(',') })
}

function changeManagers({ actor, fields }: SignedInRequest): void {
  const groupId = fields.number('groupId')
  // Type 0 appoints managers; any other number dismisses them.
  const toManager = fields.number('type') === 0
  // An unknown group has no `uid` to match, so it is refused here too.
  if (groups.get(groupId)?.uid !== actor.id)
    throw new Refusal('只有群主可以设置管理员')
  // Keeps only people whose role would really change. Naming somebody who is already a manager
  // therefore neither counts towards the limit below nor gets announced.
  const changed = fields.ids('manageList').flatMap(uid => findGroupMember(groupId, uid) ?? []).filter(({ type }) => type === (toManager ? MEMBER : MANAGER))
  const managers = membersOf(groupId).filter(({ type }) => type === MANAGER).length
  // Counts the managers before the change plus the new ones: 28 managers and 3 new ones make 31,
  // more than the 30 that the message mentions. Dismissals skip the limit.
  if (toManager && managers + changed.length > MAX_GROUP_MANAGERS)
    throw new Refusal('群管理最多只能有30个哦~')
  if (!changed.length)
    return
  changed.forEach(({ id }) => members.change(id, { type: toManager ? MANAGER : MEMBER }))
  notifyGroup(groupId, toManager ? ACTION.managersNamed : ACTION.managersDismissed, { content: serializeUserNames(changed.map(({ uid }) => uid)) })
}

export function groupMemberRoutes(route: Routes) {
  route.get('/group/member/page', ({ actor, fields }): MemberPage => {
    const groupId = fields.number('id')
    ensureGroupMember(actor.id, groupId)
    return createGroupMemberPage(groupId, fields.number('currentPage', 0), fields.number('size', 20), fields.text('name', '').trim())
  })
  route.get('/group/getManageList', ({ actor, fields }): GroupMember[] => {
    const groupId = fields.number('groupId')
    ensureGroupMember(actor.id, groupId)
    return listAppointedGroupManagers(groupId)
  })
  route.post('/group/inviteUser', (request) => {
    const { actor, fields } = request
    const groupId = fields.number('groupId')
    ensureGroupMember(actor.id, groupId)
    ensureOpenForJoining(groupId)
    const uids = getUsersToInvite(request)
    // Counts only people who aren't in the group yet: if 2 of 5 invited users are already members,
    // 3 places are needed.
    ensureWithinMemberLimit(groupId, uids.filter(uid => !findGroupMember(groupId, uid)).length)
    addMembersAndNotify(groupId, actor, uids)
  })
  route.post('/group/codeInviteUser', ({ actor, fields }) => {
    const [groupId, inviter] = [fields.number('groupId'), fields.number('inviteId')]
    ensureOpenForJoining(groupId)
    // The signature covers the group and the inviter, so neither can be swapped for another. The
    // inviter must also still be a member, which means that an invitation lapses when its sender
    // leaves the group.
    if (!isValidGroupInvitationSignature(groupId, inviter, fields.text('mark', '')) || !findGroupMember(groupId, inviter))
      throw new Refusal('邀请已失效')
    // Somebody who is already a member takes no new place, so a full group doesn't refuse them.
    if (!findGroupMember(groupId, actor.id))
      ensureWithinMemberLimit(groupId, 1)
    addMembersAndNotify(groupId, actor, [actor.id])
  })
  route.delete('/group/member/quit/:id', ({ actor, session, fields }) => {
    const groupId = fields.number('id')
    const ownMembership = ensureGroupMember(actor.id, groupId)
    if (ownMembership.type === OWNER)
      throw new Refusal('群主不能退出群聊，请先转让群主')
    removeMemberAndRobots(ownMembership)
    const packetFields = { content: String(actor.id), ...createActorTitleField(actor) }
    notifyGroup(groupId, ACTION.memberLeft, packetFields)
    // The membership is gone by now, so the person who left is notified separately from the group.
    notifyGroupMember(actor.id, groupId, ACTION.memberLeft, packetFields, session)
  })
  route.post('/group/member/delete', removeMembers)
  route.post('/group/member/alias', ({ actor, fields }) => {
    const [groupId, alias] = [fields.number('groupId'), fields.line('alias')]
    // The record comes from the actor's own membership, so nobody can rename another member this
    // way.
    members.change(ensureGroupMember(actor.id, groupId).id, { alias })
    notifyGroup(groupId, ACTION.memberRenamed, { content: String(actor.id), extra: alias })
  })
  route.post('/group/updateManage', changeManagers)

  route.get('/group/getUserGroupUp', ({ actor }): GroupLimit => groupCreationLimitStatusOf(actor))
  route.post('/group/getGroupMemberUp', ({ actor, fields }): GroupLimit => {
    const groupId = fields.number('groupId')
    ensureGroupMember(actor.id, groupId)
    // Without `count`, the answer describes the group with nobody added.
    return memberLimitStatusAfterAdding(groupId, fields.number('count', 0))
  })
}
