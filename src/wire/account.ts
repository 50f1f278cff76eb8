import type { ApiEnvelope } from './envelope'
import type { Infer } from '@/common/schema'
import { flag, id, list, longText, name, number, oneOf, optional, record, scalar, text } from '@/common/schema'

export const userRecord = record({
  id,
  name,
  alias: optional(name),
  telephone: optional(text),
  email: optional(text),
  gender: optional(number),
  motto: optional(text),
  /** The organisation of a colleague; -1 for others */
  organizationId: optional(number),
  /** Identifies the user in friend requests. */
  userKey: optional(text),
  isVip: optional(flag),
  /** The platform that provides the user's membership */
  userBoundType: optional(oneOf(['', 'kvt', 'qvpl'], '')),
  /** The grade in live rooms */
  imGrade: optional(number),
  /** The user's total of donations in yuan */
  gyDonateAmount: optional(scalar),
  /** 1: can't be added from a group */
  groupAdd: optional(number),
})
export type UserRecord = Infer<typeof userRecord>

export const memberRecord = record({
  uid: number,
  groupId: number,
  name,
  type: optional(number),
  alias: optional(name),
  createtime: optional(number),
})
export type MemberRecord = Infer<typeof memberRecord>

export const robotRecord = record({
  id,
  name,
  uid: number,
  uuid: text,
  groupId: number,
  state: number,
  webhook: text,
  createtime: number,
})
export type RobotRecord = Infer<typeof robotRecord>

export const groupRecord = record({
  id,
  /** The owner */
  uid: number,
  name,
  notice: optional(longText),
  state: optional(number),
  /** 1: closed to new members */
  allowjoin: optional(number),
  createtime: optional(number),
  memberList: optional(list(memberRecord)),
  robotList: optional(list(robotRecord)),
})
export type GroupRecord = Infer<typeof groupRecord>

export const officialMenuRecord = record({
  id,
  serverId: number,
  parentId: optional(number),
  name,
  sort: number,
  type: number,
  /** Sent to the account's webhook */
  code: optional(text),
  /** The URL to open, or the text of the automatic reply */
  content: optional(longText),
})
export type OfficialMenuRecord = Infer<typeof officialMenuRecord>

export const officialRecord = record({
  id,
  account: text,
  name,
  description: optional(longText),
  greet: optional(longText),
  webhook: optional(text),
  website: optional(text),
  menuList: optional(list(officialMenuRecord)),
})
export type OfficialRecord = Infer<typeof officialRecord>

export const emoticonItemRecord = record({
  id,
  emoticonId: number,
  name,
  type: scalar,
})
export type EmoticonItemRecord = Infer<typeof emoticonItemRecord>

export const emoticonPackage = record({
  id,
  name,
  description: optional(longText),
  type: optional(number),
  state: optional(number),
  itemList: optional(list(emoticonItemRecord)),
})
export type EmoticonPackage = Infer<typeof emoticonPackage>

export const organizationRecord = record({
  id,
  name,
  departmentList: optional(list(record({
    id,
    organizationId: number,
    parentId: optional(number),
    name,
    leaderUid: optional(number),
  }))),
  memberList: optional(list(record({
    id,
    uid: number,
    departmentId: number,
    organizationId: number,
    title: optional(name),
  }))),
})
export type OrganizationRecord = Infer<typeof organizationRecord>

/** The user's contacts, loaded by a new device */
export const initialContacts = record({
  friendList: optional(list(userRecord)),
  bothList: optional(list(userRecord)),
  /** Colleagues */
  contactList: optional(list(userRecord)),
  /** 1 user, 2 group, 3 system notices, 4 official account */
  silentNotificationList: optional(list(record({
    targetId: number,
    type: number,
  }))),
  momentBlackedList: optional(list(number)),
  momentIgnoredList: optional(list(number)),
})
export type InitialContacts = Required<Infer<typeof initialContacts>>

/** The user's groups, official accounts, emoticons and organisation */
export const initialCommunities = record({
  groupList: optional(list(groupRecord)),
  microServerList: optional(list(officialRecord)),
  emoticonList: optional(list(emoticonPackage)),
  /** Missing if the user has no organisation */
  organization: optional(organizationRecord),
})
type Communities = Infer<typeof initialCommunities>
export type InitialCommunities = Required<Omit<Communities, 'organization'>> & Pick<Communities, 'organization'>

export type InitialAccountData = InitialContacts & InitialCommunities

export type AccountData = ApiEnvelope<Partial<InitialAccountData>>

/** A newer version of the app, and whether updating is mandatory */
export const newVersion = record({
  versionCode: number,
  url: text,
  force: flag,
})
export type NewVersion = Infer<typeof newVersion>

/** Type 0: the target can't see the user's moments; 1: the user doesn't see the target's. */
export const momentRuleRecord = record({
  targetId: number,
  type: oneOf([0, 1], 0),
})
export type MomentRuleRecord = Infer<typeof momentRuleRecord>
