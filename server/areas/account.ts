/*
 * Serves the data of a signed-in user's account: what the app loads after sign-in, the rules about
 * moments, and the cancellation of the account. The loading functions follow links such as
 * friendships, memberships and follows from the user's id to the linked records, and drop links
 * whose record isn't found. Rules changed here come back in the next first load as plain lists of
 * target ids. Cancellation removes what belongs to the user but keeps the user record itself,
 * overwritten, so its id still leads to a record.
 */
import type { Routes } from '../kernel'
import type { GroupRecord, InitialCommunities, InitialContacts, MomentRuleRecord, OrganizationRecord } from '@/wire/account'
import { POST_RULE } from '@/wire/account'
import { now } from '../clock'
import { removeMerchantsOf } from '../merchants/removeMerchants'
import { deleteUserMailboxes } from '../messaging/mailboxes'
import { removeMomentFromUserApp } from '../messaging/notifyMomentViewers'
import { Refusal } from '../refusal'
import { closeShopsAndRefundOrders } from '../shop/closing'
import { deletePostsAndRelations } from '../signIn/accountCancellation'
import { endSessionsOf } from '../signIn/sessions'
import { emoticonItemsOf, emoticons, emoticonSubscriptionsOf } from '../world/emoticons'
import { groups, membershipsOf, membersOf, robotsOf } from '../world/groups'
import { ideas, ideasOf } from '../world/ideas'
import { identities } from '../world/identities'
import { maySeeMoment, momentsOf } from '../world/moments'
import { followsOf, officialMenusOf, officials } from '../world/officials'
import { departmentMembersOf, departmentsOf, organizationOf } from '../world/organization'
import { unlinkPartnerAccounts } from '../world/partners'
import { friendsOf, momentRules, momentRulesOf, mutesOf, nameOf, toUserRecordForViewer, users } from '../world/people'

/**
 * As a type predicate, this also narrows the element type after `filter`, so the `map` that
 * follows can use each record without checking for `undefined`.
 */
const exists = <T>(record: T | undefined): record is T => record !== undefined

/**
 * Returns the friends and colleagues of a user in three lists: those who are only friends, both, and only colleagues.
 */
function groupContacts(uid: number): Pick<InitialContacts, 'friendList' | 'bothList' | 'contactList'> {
  const organization = organizationOf(uid)
  // Without an organization the set stays empty: all friends then land in `friendList`, and the
  // other two lists are empty.
  const colleagueIds = new Set(organization ? departmentMembersOf(organization.id).map(member => member.uid) : [])
  // The user may be a member of the organization, too, and must not appear as their own colleague.
  colleagueIds.delete(uid)
  const friendIds = new Set(friendsOf(uid).map(friend => friend.fid))
  // The `!` holds because `colleagueIds` has entries only if there is an organization. People who
  // are merely friends get -1 as their organization.
  const records = (ids: Iterable<number>) => [...ids].map(id => users.get(id)).filter(exists).map(user => ({ ...toUserRecordForViewer(user, uid), organizationId: colleagueIds.has(user.id) ? organization!.id : -1 }))
  // The two sets split into three lists without overlap. With friends 2 and 3 and colleagues 3 and
  // 4, `friendList` has 2, `bothList` has 3 and `contactList` has 4.
  return {
    friendList: records([...friendIds].filter(id => !colleagueIds.has(id))),
    bothList: records([...friendIds].filter(id => colleagueIds.has(id))),
    contactList: records([...colleagueIds].filter(id => !friendIds.has(id))),
  }
}

/**
 * Joins each of the user's groups with its members and robots. A member's name is looked up on
 * each call and set after the spread, so it replaces a name that the membership might hold.
 */
function groupsOf(uid: number): Required<GroupRecord>[] {
  return membershipsOf(uid).map(({ groupId }) => groups.get(groupId)).filter(exists).map(group => ({
    ...group,
    memberList: membersOf(group.id).map(member => ({ ...member, name: nameOf(member.uid) })),
    robotList: robotsOf(group.id),
  }))
}

/**
 * Returns `undefined` for a user without an organization, since `&&` then passes on the missing
 * record and the department lookups don't run.
 */
function organizationRecordOf(uid: number): Required<OrganizationRecord> | undefined {
  const organization = organizationOf(uid)
  return organization && {
    ...organization,
    departmentList: departmentsOf(organization.id),
    memberList: departmentMembersOf(organization.id),
  }
}

/** Returns the users for whom the user has set a rule. */
function momentRuleTargetsOf(uid: number, rule: keyof typeof POST_RULE): number[] {
  // Inside `map`, `rule` is a stored rule and hides the parameter of the same name, which is a key
  // of `POST_RULE`.
  return momentRulesOf(uid).filter(({ type }) => type === POST_RULE[rule]).map(rule => rule.targetId)
}

/** Returns what the app loads after sign-in, such as contacts and groups. */
export function initialDataRoutes(route: Routes) {
  // The three contact lists are spread into the top level of the answer. Mutes are cut down to
  // target and type, so other stored fields don't reach the app.
  route.get('/account/data', ({ actor: { id } }): InitialContacts => ({
    ...groupContacts(id),
    silentNotificationList: mutesOf(id).map(({ targetId, type }) => ({ targetId, type })),
    momentBlackedList: momentRuleTargetsOf(id, 'blacked'),
    momentIgnoredList: momentRuleTargetsOf(id, 'ignored'),
  }))

  // In these chains `filter(exists)` has to come before the last `map`, which reads `id` from each
  // record and would throw on a missing one.
  route.get('/account/data/second', ({ actor: { id } }): InitialCommunities => ({
    groupList: groupsOf(id),
    microServerList: followsOf(id).map(({ serverId }) => officials.get(serverId)).filter(exists).map(official => ({ ...official, menuList: officialMenusOf(official.id) })),
    emoticonList: emoticonSubscriptionsOf(id).map(({ emoticonId }) => emoticons.get(emoticonId)).filter(exists).map(emoticon => ({ ...emoticon, itemList: emoticonItemsOf(emoticon.id) })),
    organization: organizationRecordOf(id),
  }))
}

/** Lists and changes the rules about who sees whose moments. */
export function momentRuleRoutes(route: Routes) {
  route.get('/moment/rule/list', ({ actor }): MomentRuleRecord[] => momentRulesOf(actor.id))
  // The answer is a list because the same person can be both blacked and ignored, which makes two
  // rules. It is empty if there is no rule.
  route.get('/moment/rule/:uid', ({ actor, fields }): MomentRuleRecord[] =>
    momentRulesOf(actor.id).filter(rule => rule.targetId === fields.number('uid')))

  // Owner, target and type together identify a rule. Adding uses this to avoid duplicates,
  // removing uses it to find the rule's id.
  const ruleOf = (uid: number, targetId: number, type: number) =>
    momentRulesOf(uid).find(rule => rule.targetId === targetId && rule.type === type)
  route.post('/moment/rule/:uid/:type', ({ actor, fields }) => {
    const targetId = fields.number('uid')
    // A number other than `ignored` counts as `blacked`, so this endpoint stores no third type.
    const type = fields.number('type') === POST_RULE.ignored ? POST_RULE.ignored : POST_RULE.blacked
    if (!users.get(targetId))
      throw new Refusal('用户不存在')
    // Setting the same rule again succeeds without a second record and without another round of
    // removals.
    if (ruleOf(actor.id, targetId, type))
      return
    // Removes the user's moments from the app of the person who may no longer see them.
    if (type === POST_RULE.blacked)
      momentsOf(actor.id).filter(moment => maySeeMoment(moment, targetId)).forEach(({ id }) => removeMomentFromUserApp(id, targetId))
    // The rule is stored after the loop, so `maySeeMoment` picks the moments by what the target
    // could see before this rule existed.
    momentRules.add({ uid: actor.id, targetId, type })
  })
  // Unlike when adding, the type is used as sent. If no rule matches, nothing changes and the
  // request still succeeds.
  route.delete('/moment/rule/:uid/:type', ({ actor, fields }) => {
    const rule = ruleOf(actor.id, fields.number('uid'), fields.number('type'))
    if (rule)
      momentRules.remove(rule.id)
  })
}

export function accountCancellationRoutes(route: Routes) {
  /**
   * Cancels an account: nobody can sign in to it any more. Its telephone number, and the accounts on other platforms
   * that were linked to it, can be used for a new one.
   */
  route.post('/user/unregister', ({ actor }) => {
    // The clean-up starts while the user record is still complete; this call gets the whole
    // `actor`, the later ones just the id.
    deletePostsAndRelations(actor)
    closeShopsAndRefundOrders(actor.id)
    removeMerchantsOf(actor.id)
    unlinkPartnerAccounts(actor.id)
    identities.remove(actor.id)
    ideasOf(actor.id).forEach(({ id }) => ideas.remove(id))
    // Changes the record instead of removing it: personal fields are cleared, and a fixed name
    // takes the place of the user's own. `banned` holds the time of the cancellation, not a plain
    // flag.
    users.change(actor.id, { telephone: '', name: '已注销用户', motto: '', email: '', portrait: undefined, banned: now() })
    endSessionsOf(actor.id)
    deleteUserMailboxes(actor.id)
  })
}
