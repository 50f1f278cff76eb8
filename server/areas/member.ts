import type { Call, Routes } from '../kernel'
import type { GroupLimit, GroupMember, MemberPage } from '@/wire/group'
import { MANAGER, MEMBER, MOST_MANAGERS, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { by, tellMember, tellMembers } from '../messaging/groupNews'
import { isInvitation } from '../messaging/invitations'
import { groupLimit, mayGrow, memberLimit } from '../messaging/limits'
import { invitees, namesOf, takeIn, takeOut } from '../messaging/membership'
import { mustBeMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { findMember, groups, leads, members, membersOf } from '../world/groups'
import { managerList, pageOfMembers } from '../world/memberList'

const CLOSED = 1

function mustBeOpen(groupId: number): void {
  if (!groups.get(groupId) || groups.get(groupId)!.banned)
    throw new Refusal('群聊不存在')
  if (groups.get(groupId)!.allowjoin === CLOSED)
    throw new Refusal('该群不允许加人')
}

function remove({ actor, fields }: Call): void {
  const groupId = fields.number('groupId')
  const removed = fields.ids('idList').flatMap(uid => findMember(groupId, uid) ?? [])
  const isOwner = groups.get(groupId)?.uid === actor.id
  const mayGo = removed.every(({ uid, type }) => uid !== actor.id && (isOwner || type === MEMBER))
  if (!leads(actor.id, groupId) || !mayGo)
    throw new Refusal('无权移除该成员')
  for (const member of removed) {
    takeOut(member)
    tellMember(member.uid, groupId, ACTION.groupLost, by(actor))
  }
  tellMembers(groupId, ACTION.membersRemoved, { content: removed.map(({ uid }) => uid).join(',') })
}

function changeManagers({ actor, fields }: Call): void {
  const groupId = fields.number('groupId')
  const toManager = fields.number('type') === 0
  if (groups.get(groupId)?.uid !== actor.id)
    throw new Refusal('只有群主可以设置管理员')
  const changed = fields.ids('manageList').flatMap(uid => findMember(groupId, uid) ?? []).filter(({ type }) => type === (toManager ? MEMBER : MANAGER))
  const managers = membersOf(groupId).filter(({ type }) => type === MANAGER).length
  if (toManager && managers + changed.length > MOST_MANAGERS)
    throw new Refusal('群管理最多只能有30个哦~')
  if (!changed.length)
    return
  changed.forEach(({ id }) => members.change(id, { type: toManager ? MANAGER : MEMBER }))
  tellMembers(groupId, toManager ? ACTION.managersNamed : ACTION.managersDismissed, { content: namesOf(changed.map(({ uid }) => uid)) })
}

export function member(route: Routes) {
  route.get('/group/member/page', ({ actor, fields }): MemberPage => {
    const groupId = fields.number('id')
    mustBeMember(actor.id, groupId)
    return pageOfMembers(groupId, fields.number('currentPage', 0), fields.number('size', 20), fields.text('name', '').trim())
  })
  route.get('/group/getManageList', ({ actor, fields }): GroupMember[] => {
    const groupId = fields.number('groupId')
    mustBeMember(actor.id, groupId)
    return managerList(groupId)
  })
  route.post('/group/inviteUser', ({ actor, fields }) => {
    const groupId = fields.number('groupId')
    mustBeMember(actor.id, groupId)
    mustBeOpen(groupId)
    const uids = invitees(actor, fields.ids('idList'))
    mayGrow(groupId, uids.filter(uid => !findMember(groupId, uid)).length)
    takeIn(groupId, actor, uids)
  })
  route.post('/group/codeInviteUser', ({ actor, fields }) => {
    const [groupId, inviter] = [fields.number('groupId'), fields.number('inviteId')]
    mustBeOpen(groupId)
    if (!isInvitation(groupId, inviter, fields.text('mark', '')) || !findMember(groupId, inviter))
      throw new Refusal('邀请已失效')
    if (!findMember(groupId, actor.id))
      mayGrow(groupId, 1)
    takeIn(groupId, actor, [actor.id])
  })
  route.delete('/group/member/quit/:id', ({ actor, session, fields }) => {
    const groupId = fields.number('id')
    const own = mustBeMember(actor.id, groupId)
    if (own.type === OWNER)
      throw new Refusal('群主不能退出群聊，请先转让群主')
    takeOut(own)
    const news = { content: String(actor.id), ...by(actor) }
    tellMembers(groupId, ACTION.memberLeft, news)
    tellMember(actor.id, groupId, ACTION.memberLeft, news, session)
  })
  route.post('/group/member/delete', remove)
  route.post('/group/member/alias', ({ actor, fields }) => {
    const [groupId, alias] = [fields.number('groupId'), fields.line('alias')]
    members.change(mustBeMember(actor.id, groupId).id, { alias })
    tellMembers(groupId, ACTION.memberRenamed, { content: String(actor.id), extra: alias })
  })
  route.post('/group/updateManage', changeManagers)

  route.get('/group/getUserGroupUp', ({ actor }): GroupLimit => groupLimit(actor))
  route.post('/group/getGroupMemberUp', ({ actor, fields }): GroupLimit => {
    const groupId = fields.number('groupId')
    mustBeMember(actor.id, groupId)
    return memberLimit(groupId, fields.number('count', 0))
  })
}
