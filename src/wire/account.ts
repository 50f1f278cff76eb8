import type { ApiEnvelope } from './envelope'
import type { Read } from '@/common/read'
import { flag, id, list, longText, maybe, name, number, oneOf, record, scalar, text } from '@/common/read'

export const userRecord = record({
  id,
  name,
  alias: maybe(name),
  telephone: maybe(text),
  email: maybe(text),
  gender: maybe(number),
  motto: maybe(text),
  /** Of a colleague; -1 for everybody else */
  organizationId: maybe(number),
  /** Names the user in a request for friendship. */
  userKey: maybe(text),
  isVip: maybe(flag),
  /** Whose member */
  userBoundType: maybe(oneOf(['', 'kvt', 'qvpl'], '')),
  /** Grade in live rooms */
  imGrade: maybe(number),
  /** What the user gave to charity, in yuan */
  gyDonateAmount: maybe(scalar),
  /** 1: can't be added from a group */
  groupAdd: maybe(number),
})
export type UserRecord = Read<typeof userRecord>

export const memberRecord = record({
  uid: number,
  groupId: number,
  name,
  type: maybe(number),
  alias: maybe(name),
  createtime: maybe(number),
})
export type MemberRecord = Read<typeof memberRecord>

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
export type RobotRecord = Read<typeof robotRecord>

export const groupRecord = record({
  id,
  /** Its owner */
  uid: number,
  name,
  notice: maybe(longText),
  state: maybe(number),
  /** 1: nobody can join */
  allowjoin: maybe(number),
  createtime: maybe(number),
  memberList: maybe(list(memberRecord)),
  robotList: maybe(list(robotRecord)),
})
export type GroupRecord = Read<typeof groupRecord>

export const officialMenuRecord = record({
  id,
  serverId: number,
  parentId: maybe(number),
  name,
  sort: number,
  type: number,
  /** What a question to the account's webhook names */
  code: maybe(text),
  /** The address that a tap opens, or the account's answer */
  content: maybe(longText),
})
export type OfficialMenuRecord = Read<typeof officialMenuRecord>

export const officialRecord = record({
  id,
  account: text,
  name,
  description: maybe(longText),
  greet: maybe(longText),
  webhook: maybe(text),
  website: maybe(text),
  menuList: maybe(list(officialMenuRecord)),
})
export type OfficialRecord = Read<typeof officialRecord>

export const emoticonItemRecord = record({
  id,
  emoticonId: number,
  name,
  type: scalar,
})
export type EmoticonItemRecord = Read<typeof emoticonItemRecord>

export const emoticonPackage = record({
  id,
  name,
  description: maybe(longText),
  type: maybe(number),
  state: maybe(number),
  itemList: maybe(list(emoticonItemRecord)),
})
export type EmoticonPackage = Read<typeof emoticonPackage>

export const organizationRecord = record({
  id,
  name,
  departmentList: maybe(list(record({
    id,
    organizationId: number,
    parentId: maybe(number),
    name,
    leaderUid: maybe(number),
  }))),
  memberList: maybe(list(record({
    id,
    uid: number,
    departmentId: number,
    organizationId: number,
    title: maybe(name),
  }))),
})
export type OrganizationRecord = Read<typeof organizationRecord>

/** What an account knows of others, as a new device gets it */
export const initialContacts = record({
  friendList: maybe(list(userRecord)),
  bothList: maybe(list(userRecord)),
  /** Colleagues */
  contactList: maybe(list(userRecord)),
  /** 1 a user, 2 a group, 3 the system notices, 4 an official account */
  silentNotificationList: maybe(list(record({
    targetId: number,
    type: number,
  }))),
  momentBlackedList: maybe(list(number)),
  momentIgnoredList: maybe(list(number)),
})
export type InitialContacts = Required<Read<typeof initialContacts>>

/** Where the user belongs */
export const initialCommunities = record({
  groupList: maybe(list(groupRecord)),
  microServerList: maybe(list(officialRecord)),
  emoticonList: maybe(list(emoticonPackage)),
  /** Missing for who works nowhere */
  organization: maybe(organizationRecord),
})
type Communities = Read<typeof initialCommunities>
export type InitialCommunities = Required<Omit<Communities, 'organization'>> & Pick<Communities, 'organization'>

export type InitialAccountData = InitialContacts & InitialCommunities

export type AccountData = ApiEnvelope<Partial<InitialAccountData>>

/** A newer app that can be had, and whether it must */
export const newVersion = record({
  versionCode: number,
  url: text,
  force: flag,
})
export type NewVersion = Read<typeof newVersion>

/** Type 0: the target doesn't see this user's moments; 1: this user doesn't see the target's. */
export const momentRuleRecord = record({
  targetId: number,
  type: oneOf([0, 1], 0),
})
export type MomentRuleRecord = Read<typeof momentRuleRecord>
