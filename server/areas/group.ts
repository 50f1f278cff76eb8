import type { Call, Routes } from '../kernel'
import type { Group } from '../world/groups'
import type { GroupInfo } from '@/wire/group'
import { LONGEST_NOTICE, MEMBER, OWNER } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { by, tellMembers } from '../messaging/groupNews'
import { invitationOf } from '../messaging/invitations'
import { mayCreateGroup } from '../messaging/limits'
import { addMember, invitees, removeMember, takeIn } from '../messaging/membership'
import { Refusal } from '../refusal'
import { findMember, groups, leads, members, membersOf, robots, robotsOf } from '../world/groups'
import { managerList, pageOfMembers } from '../world/memberList'

const FIRST_PAGE = 20

function ledGroup({ actor, fields }: Call, name = 'id'): Readonly<Group> {
  const group = groups.get(fields.number(name))
  if (!group || !leads(actor.id, group.id))
    throw new Refusal('只有群主和管理员可以操作')
  return group
}

function ownGroup({ actor, fields }: Call): Readonly<Group> {
  const group = groups.get(fields.number('id'))
  if (group?.uid !== actor.id)
    throw new Refusal('只有群主可以操作')
  return group
}

export function group(route: Routes) {
  route.once.post('/group', (call): number => {
    const { actor, fields } = call
    const uids = invitees(actor, fields.ids('idList'))
    mayCreateGroup(actor)
    const createtime = now()
    const group = groups.add({ uid: actor.id, name: fields.filled('name', '群名称不能为空'), notice: '', state: 0, allowjoin: 0, createtime })
    addMember(group, actor.id, OWNER)
    takeIn(group.id, actor, uids)
    call.created = group.id
    return group.id
  }, { get: (id, { actor }) => findMember(id, actor.id) })
  /** Outsiders learn no more of a group than that they aren't in it. */
  route.get('/group/:id', ({ actor, fields }): Required<GroupInfo> | null => {
    const group = groups.get(fields.number('id'))
    if (!group || !findMember(group.id, actor.id))
      return null
    return {
      ...group,
      memberPage: pageOfMembers(group.id, 0, FIRST_PAGE),
      manageList: managerList(group.id),
      robotList: robotsOf(group.id),
      mark: invitationOf(group.id, actor.id),
    }
  })

  // The one who changes a name or a notice stands in `receiver`: the own change raises no badge.
  route.patch('/group/:id/name', (call) => {
    const name = call.fields.filled('name', '群名称不能为空')
    const { id } = groups.change(ledGroup(call).id, { name })
    tellMembers(id, ACTION.groupRenamed, { content: name, receiver: String(call.actor.id), ...by(call.actor) })
  })
  route.post('/group/notice/add', (call) => {
    const notice = call.fields.text('text')
    if (notice.length > LONGEST_NOTICE)
      throw new Refusal(`群公告不能超过${LONGEST_NOTICE}个字`)
    const { id } = groups.change(ledGroup(call, 'groupId').id, { notice })
    tellMembers(id, ACTION.groupAnnounced, { content: notice, receiver: String(call.actor.id), ...by(call.actor) })
  })

  const mute = (state: number, action: string) => (call: Call) => {
    const { id } = groups.change(ledGroup(call).id, { state })
    tellMembers(id, action)
  }
  route.post('/group/block/:id', mute(1, ACTION.groupMuted))
  route.delete('/group/block/:id', mute(0, ACTION.groupUnmuted))

  const admit = (allowjoin: number) => (call: Call) => {
    groups.change(ledGroup(call).id, { allowjoin })
  }
  route.post('/group/allowed/:id', admit(0))
  route.delete('/group/allowed/:id', admit(1))

  route.post('/group/transfer/:id', (call) => {
    const { id, uid } = ownGroup(call)
    const next = findMember(id, call.fields.number('uid'))
    if (!next || next.uid === uid)
      throw new Refusal('请选择新群主')
    members.change(findMember(id, uid)!.id, { type: MEMBER })
    members.change(next.id, { type: OWNER })
    groups.change(id, { uid: next.uid })
    tellMembers(id, ACTION.groupHandedOver, { content: String(next.uid), ...by(call.actor) })
  })
  route.delete('/group/:id', (call) => {
    const { id } = ownGroup(call)
    tellMembers(id, ACTION.groupDisbanded, by(call.actor), call.session)
    membersOf(id).forEach(removeMember)
    robotsOf(id).forEach(robot => robots.remove(robot.id))
    groups.remove(id)
  })
}
