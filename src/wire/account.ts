import type { ApiEnvelope } from './envelope'

export interface UserRecord {
  id: number
  name: string
  alias?: string
  telephone?: string
  email?: string
  gender?: number
  motto?: string
  /** Of a colleague; -1 for everybody else */
  organizationId?: number
  /** Names the user in a request for friendship. */
  userKey?: string
  isVip?: boolean
  /** Whose member */
  userBoundType?: '' | 'kvt' | 'qvpl'
  /** Grade in live rooms */
  imGrade?: number
  /** What the user gave to charity, in yuan */
  gyDonateAmount?: number | string
  /** 1: can't be added from a group */
  groupAdd?: number
}

export interface MemberRecord {
  uid: number
  groupId: number
  name: string
  type?: number
  alias?: string
  createtime?: number
}

export interface RobotRecord {
  id: number
  name: string
  uid: number
  uuid: string
  groupId: number
  state: number
  webhook: string
  createtime: number
}

export interface GroupRecord {
  id: number
  /** Its owner */
  uid: number
  name: string
  notice?: string
  state?: number
  /** 1: nobody can join */
  allowjoin?: number
  createtime?: number
  memberList?: MemberRecord[]
  robotList?: RobotRecord[]
}

export interface OfficialRecord {
  id: number
  account: string
  name: string
  description?: string
  greet?: string
  webhook?: string
  website?: string
  menuList?: OfficialMenuRecord[]
}

export interface OfficialMenuRecord {
  id: number
  serverId: number
  parentId?: number
  name: string
  sort: number
  type: number
  /** What a question to the account's webhook names */
  code?: string
  /** The address that a tap opens, or the account's answer */
  content?: string
}

export interface EmoticonPackage {
  id: number
  name: string
  description?: string
  type?: number
  state?: number
  itemList?: EmoticonItemRecord[]
}

export interface EmoticonItemRecord {
  id: number
  emoticonId: number
  name: string
  type: string | number
}

export interface OrganizationRecord {
  id: number
  name: string
  departmentList?: { id: number, organizationId: number, parentId?: number, name: string, leaderUid?: number }[]
  memberList?: { id: number, uid: number, departmentId: number, organizationId: number, title?: string }[]
}

/** What an account knows of others, as a new device gets it */
export interface InitialContacts {
  friendList: UserRecord[]
  bothList: UserRecord[]
  /** Colleagues */
  contactList: UserRecord[]
  /** 1 a user, 2 a group, 3 the system notices, 4 an official account */
  silentNotificationList: { targetId: number, type: number }[]
  momentBlackedList: number[]
  momentIgnoredList: number[]
}

/** Where the user belongs */
export interface InitialCommunities {
  groupList: GroupRecord[]
  microServerList: OfficialRecord[]
  emoticonList: EmoticonPackage[]
  /** Missing for who works nowhere */
  organization?: OrganizationRecord
}

export type InitialAccountData = InitialContacts & InitialCommunities

export type AccountData = ApiEnvelope<Partial<InitialAccountData>>

/** A newer app that can be had, and whether it must */
export interface NewVersion {
  versionCode: number
  url: string
  force: boolean
}

/** Type 0: the target doesn't see this user's moments; 1: this user doesn't see the target's. */
export interface MomentRuleRecord {
  targetId: number
  type: 0 | 1
}
