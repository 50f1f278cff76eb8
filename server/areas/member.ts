import type { Routes, SignedInRequest } from '../kernel'
import type { GroupLimit, GroupMember, MemberPage } from '@/wire/group'
import { MANAGER, MAX_GROUP_MANAGERS, MEMBER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { ensureCanAddMembers, groupLimitStatusOf, memberLimitStatusOf } from '../messaging/groupLimits'
import { isValidInvitation } from '../messaging/invitations'
import { addMembers, filterInvitees, removeMemberAndRobots, serializeUserNames } from '../messaging/membership'
import { createActorTitle, notifyMember, notifyMembers } from '../messaging/notifyMembers'
import { ensureMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { findMember, groups, isGroupAdmin, members, membersOf } from '../world/groups'
import { managerList, memberPageOf } from '../world/memberList'

const JOINING_CLOSED = 1

function ensureOpenForJoining(groupId: number): void {
  if (!groups.get(groupId) || groups.get(groupId)!.banned)
    throw new Refusal('群聊不存在')
  if (groups.get(groupId)!.allowjoin === JOINING_CLOSED)
    throw new Refusal('该群不允许加人')
}

function removeMembers({ actor, fields }: SignedInRequest): void {
  const groupId = fields.number('groupId')
  const removed = fields.ids('idList').flatMap(uid => findMember(groupId, uid) ?? [])
  const isOwner = groups.get(groupId)?.uid === actor.id
  const mayGo = removed.every(({ uid, type }) => uid !== actor.id && (isOwner || type === MEMBER))
  if (!isGroupAdmin(actor.id, groupId) || !mayGo)
    throw new Refusal('无权移除该成员')
  for (const member of removed) {
    removeMemberAndRobots(member)
    notifyMember(member.uid, groupId, ACTION.groupLost, createActorTitle(actor))
  }
  notifyMembers(groupId, ACTION.membersRemoved, { content: removed.map(({ uid }) => uid).join(',') })
}

function changeManagers({ actor, fields }: SignedInRequest): void {
  const groupId = fields.number('groupId')
  const toManager = fields.number('type') === 0
  if (groups.get(groupId)?.uid !== actor.id)
    throw new Refusal('只有群主可以设置管理员')
  const changed = fields.ids('manageList').flatMap(uid => findMember(groupId, uid) ?? []).filter(({ type }) => type === (toManager ? MEMBER : MANAGER))
  const managers = membersOf(groupId).filter(({ type }) => type === MANAGER).length
  if (toManager && managers + changed.length > MAX_GROUP_MANAGERS)
    throw new Refusal('群管理最多只能有30个哦~')
  if (!changed.length)
    return
  changed.forEach(({ id }) => members.change(id, { type: toManager ? MANAGER : MEMBER }))
  notifyMembers(groupId, toManager ? ACTION.managersNamed : ACTION.managersDismissed, { content: serializeUserNames(changed.map(({ uid }) => uid)) })
}

export function groupMemberRoutes(route: Routes) {
  route.get('/group/member/page', ({ actor, fields }): MemberPage => {
    const groupId = fields.number('id')
    ensureMember(actor.id, groupId)
    return memberPageOf(groupId, fields.number('currentPage', 0), fields.number('size', 20), fields.text('name', '').trim())
  })
  route.get('/group/getManageList', ({ actor, fields }): GroupMember[] => {
    const groupId = fields.number('groupId')
    ensureMember(actor.id, groupId)
    return managerList(groupId)
  })
  route.post('/group/inviteUser', ({ actor, fields }) => {
    const groupId = fields.number('groupId')
    ensureMember(actor.id, groupId)
    ensureOpenForJoining(groupId)
    const uids = filterInvitees(actor, fields.ids('idList'))
    ensureCanAddMembers(groupId, uids.filter(uid => !findMember(groupId, uid)).length)
    addMembers(groupId, actor, uids)
  })
  route.post('/group/codeInviteUser', ({ actor, fields }) => {
    const [groupId, inviter] = [fields.number('groupId'), fields.number('inviteId')]
    ensureOpenForJoining(groupId)
    if (!isValidInvitation(groupId, inviter, fields.text('mark', '')) || !findMember(groupId, inviter))
      throw new Refusal('邀请已失效')
    if (!findMember(groupId, actor.id))
      ensureCanAddMembers(groupId, 1)
    addMembers(groupId, actor, [actor.id])
  })
  route.delete('/group/member/quit/:id', ({ actor, session, fields }) => {
    const groupId = fields.number('id')
    const own = ensureMember(actor.id, groupId)
    if (own.type === OWNER)
      throw new Refusal('群主不能退出群聊，请先转让群主')
    removeMemberAndRobots(own)
    const news = { content: String(actor.id), ...createActorTitle(actor) }
    notifyMembers(groupId, ACTION.memberLeft, news)
    notifyMember(actor.id, groupId, ACTION.memberLeft, news, session)
  })
  route.post('/group/member/delete', removeMembers)
  route.post('/group/member/alias', ({ actor, fields }) => {
    const [groupId, alias] = [fields.number('groupId'), fields.line('alias')]
    members.change(ensureMember(actor.id, groupId).id, { alias })
    notifyMembers(groupId, ACTION.memberRenamed, { content: String(actor.id), extra: alias })
  })
  route.post('/group/updateManage', changeManagers)

  route.get('/group/getUserGroupUp', ({ actor }): GroupLimit => groupLimitStatusOf(actor))
  route.post('/group/getGroupMemberUp', ({ actor, fields }): GroupLimit => {
    const groupId = fields.number('groupId')
    ensureMember(actor.id, groupId)
    return memberLimitStatusOf(groupId, fields.number('count', 0))
  })
}
