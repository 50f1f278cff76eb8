import type { Routes } from '../kernel'
import type { GroupRecord, InitialCommunities, InitialContacts, MomentRuleRecord, OrganizationRecord } from '@/wire/account'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { leaveEverybody } from '../messaging/endAccount'
import { tellMoment } from '../messaging/momentNews'
import { closeMailboxes } from '../messaging/queues'
import { Refusal } from '../refusal'
import { endSessionsOf } from '../signIn/sessions'
import { emoticonItemsOf, emoticons, emoticonSubscriptionsOf } from '../world/emoticons'
import { groups, membershipsOf, membersOf, robotsOf } from '../world/groups'
import { ideas, ideasOf } from '../world/ideas'
import { identities } from '../world/identities'
import { maySee, momentsOf } from '../world/moments'
import { followsOf, officialMenusOf, officials } from '../world/officials'
import { departmentMembersOf, departmentsOf, organizationOf } from '../world/organization'
import { leavePartners } from '../world/partners'
import { friendsOf, momentRules, momentRulesOf, mutesOf, nameOf, publicRecord, users } from '../world/people'

const isThere = <T>(record: T | undefined): record is T => record !== undefined

/** Friends, colleagues and those who are both stand in three lists. */
function contactsOf(uid: number): Pick<InitialContacts, 'friendList' | 'bothList' | 'contactList'> {
  const organization = organizationOf(uid)
  const colleagueIds = new Set(organization ? departmentMembersOf(organization.id).map(member => member.uid) : [])
  colleagueIds.delete(uid)
  const friendIds = new Set(friendsOf(uid).map(friend => friend.fid))
  const records = (ids: Iterable<number>) => [...ids].map(id => users.get(id)).filter(isThere).map(user => ({ ...publicRecord(user, uid), organizationId: colleagueIds.has(user.id) ? organization!.id : -1 }))
  return {
    friendList: records([...friendIds].filter(id => !colleagueIds.has(id))),
    bothList: records([...friendIds].filter(id => colleagueIds.has(id))),
    contactList: records([...colleagueIds].filter(id => !friendIds.has(id))),
  }
}

function groupsOf(uid: number): Required<GroupRecord>[] {
  return membershipsOf(uid).map(({ groupId }) => groups.get(groupId)).filter(isThere).map(group => ({
    ...group,
    memberList: membersOf(group.id).map(member => ({ ...member, name: nameOf(member.uid) })),
    robotList: robotsOf(group.id),
  }))
}

function organizationRecord(uid: number): Required<OrganizationRecord> | undefined {
  const organization = organizationOf(uid)
  return organization && {
    ...organization,
    departmentList: departmentsOf(organization.id),
    memberList: departmentMembersOf(organization.id),
  }
}

/** Type 0: the other doesn't see mine; 1: I don't see the other's. */
function momentTargets(uid: number, type: 0 | 1): number[] {
  return momentRulesOf(uid).filter(rule => rule.type === type).map(rule => rule.targetId)
}

export function account(route: Routes) {
  route.get('/account/data', ({ actor: { id } }): InitialContacts => ({
    ...contactsOf(id),
    silentNotificationList: mutesOf(id).map(({ targetId, type }) => ({ targetId, type })),
    momentBlackedList: momentTargets(id, 0),
    momentIgnoredList: momentTargets(id, 1),
  }))

  route.get('/account/data/second', ({ actor: { id } }): InitialCommunities => ({
    groupList: groupsOf(id),
    microServerList: followsOf(id).map(({ serverId }) => officials.get(serverId)).filter(isThere).map(official => ({ ...official, menuList: officialMenusOf(official.id) })),
    emoticonList: emoticonSubscriptionsOf(id).map(({ emoticonId }) => emoticons.get(emoticonId)).filter(isThere).map(emoticon => ({ ...emoticon, itemList: emoticonItemsOf(emoticon.id) })),
    organization: organizationRecord(id),
  }))

  route.get('/moment/rule/list', ({ actor }): MomentRuleRecord[] => momentRulesOf(actor.id))
  route.get('/moment/rule/:uid', ({ actor, fields }): MomentRuleRecord[] =>
    momentRulesOf(actor.id).filter(rule => rule.targetId === fields.number('uid')))

  const ruleOf = (uid: number, targetId: number, type: number) =>
    momentRulesOf(uid).find(rule => rule.targetId === targetId && rule.type === type)
  route.post('/moment/rule/:uid/:type', ({ actor, fields }) => {
    const targetId = fields.number('uid')
    const type = fields.number('type') === 1 ? 1 : 0
    if (!users.get(targetId))
      throw new Refusal('用户不存在')
    if (ruleOf(actor.id, targetId, type))
      return
    // What lies open before the target goes with the right to see it.
    if (type === 0)
      momentsOf(actor.id).filter(moment => maySee(moment, targetId)).forEach(({ id }) => tellMoment(ACTION.momentDeleted, id, targetId))
    momentRules.add({ uid: actor.id, targetId, type })
  })
  route.delete('/moment/rule/:uid/:type', ({ actor, fields }) => {
    const rule = ruleOf(actor.id, fields.number('uid'), fields.number('type'))
    if (rule)
      momentRules.remove(rule.id)
  })

  /** The account ends: nobody signs in with it or has it as a friend; its number and its accounts elsewhere are free again. */
  route.post('/user/unregister', ({ actor }) => {
    leaveEverybody(actor)
    leavePartners(actor.id)
    identities.remove(actor.id)
    ideasOf(actor.id).forEach(({ id }) => ideas.remove(id))
    users.change(actor.id, { telephone: '', name: '已注销用户', motto: '', email: '', portrait: undefined, banned: now() })
    endSessionsOf(actor.id)
    closeMailboxes(actor.id)
  })
}
