import type { Routes, SignedInRequest } from '../kernel'
import type { Group } from '../world/groups'
import type { GroupInfo } from '@/wire/group'
import { MAX_NOTICE_LENGTH, MEMBER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { ensureCanCreateGroup } from '../messaging/groupLimits'
import { signInvitation } from '../messaging/invitations'
import { addMember, addMembers, filterInvitees, removeMember } from '../messaging/membership'
import { createActorTitle, notifyMembers } from '../messaging/notifyMembers'
import { Refusal } from '../refusal'
import { findMember, groups, isGroupAdmin, members, membersOf, robots, robotsOf } from '../world/groups'
import { managerList, memberPageOf } from '../world/memberList'

const FIRST_PAGE_SIZE = 20

function getAdministeredGroup({ actor, fields }: SignedInRequest, name = 'id'): Readonly<Group> {
  const group = groups.get(fields.number(name))
  if (!group || !isGroupAdmin(actor.id, group.id))
    throw new Refusal('只有群主和管理员可以操作')
  return group
}

function getOwnedGroup({ actor, fields }: SignedInRequest): Readonly<Group> {
  const group = groups.get(fields.number('id'))
  if (group?.uid !== actor.id)
    throw new Refusal('只有群主可以操作')
  return group
}

export function groupRoutes(route: Routes) {
  route.once.post('/group', (request): number => {
    const { actor, fields } = request
    const uids = filterInvitees(actor, fields.ids('idList'))
    ensureCanCreateGroup(actor)
    const createtime = now()
    const group = groups.add({ uid: actor.id, name: fields.requiredLine('name', '群名称不能为空'), notice: '', state: 0, allowjoin: 0, createtime })
    addMember(group, actor.id, OWNER)
    addMembers(group.id, actor, uids)
    request.created = group.id
    return group.id
  }, { get: (id, { actor }) => findMember(id, actor.id) })
  /** Returns null to users who aren't members. */
  route.get('/group/:id', ({ actor, fields }): Required<GroupInfo> | null => {
    const group = groups.get(fields.number('id'))
    if (!group || !findMember(group.id, actor.id))
      return null
    return {
      ...group,
      memberPage: memberPageOf(group.id, 0, FIRST_PAGE_SIZE),
      manageList: managerList(group.id),
      robotList: robotsOf(group.id),
      mark: signInvitation(group.id, actor.id),
    }
  })

  // `receiver` names the user who made the change, so that their own app displays no badge for it.
  route.patch('/group/:id/name', (request) => {
    const name = request.fields.requiredLine('name', '群名称不能为空')
    const { id } = groups.change(getAdministeredGroup(request).id, { name })
    notifyMembers(id, ACTION.groupRenamed, { content: name, receiver: String(request.actor.id), ...createActorTitle(request.actor) })
  })
  route.post('/group/notice/add', (request) => {
    const notice = request.fields.text('text')
    if (notice.length > MAX_NOTICE_LENGTH)
      throw new Refusal(`群公告不能超过${MAX_NOTICE_LENGTH}个字`)
    const { id } = groups.change(getAdministeredGroup(request, 'groupId').id, { notice })
    notifyMembers(id, ACTION.groupAnnounced, { content: notice, receiver: String(request.actor.id), ...createActorTitle(request.actor) })
  })

  const mute = (state: number, action: string) => (request: SignedInRequest) => {
    const { id } = groups.change(getAdministeredGroup(request).id, { state })
    notifyMembers(id, action)
  }
  route.post('/group/block/:id', mute(1, ACTION.groupMuted))
  route.delete('/group/block/:id', mute(0, ACTION.groupUnmuted))

  const allowJoining = (allowjoin: number) => (request: SignedInRequest) => {
    groups.change(getAdministeredGroup(request).id, { allowjoin })
  }
  route.post('/group/allowed/:id', allowJoining(0))
  route.delete('/group/allowed/:id', allowJoining(1))

  route.post('/group/transfer/:id', (request) => {
    const { id, uid } = getOwnedGroup(request)
    const next = findMember(id, request.fields.number('uid'))
    if (!next || next.uid === uid)
      throw new Refusal('请选择新群主')
    members.change(findMember(id, uid)!.id, { type: MEMBER })
    members.change(next.id, { type: OWNER })
    groups.change(id, { uid: next.uid })
    notifyMembers(id, ACTION.groupHandedOver, { content: String(next.uid), ...createActorTitle(request.actor) })
  })
  route.delete('/group/:id', (request) => {
    const { id } = getOwnedGroup(request)
    notifyMembers(id, ACTION.groupDisbanded, createActorTitle(request.actor), request.session)
    membersOf(id).forEach(removeMember)
    robotsOf(id).forEach(robot => robots.remove(robot.id))
    groups.remove(id)
  })
}
