import type { ApiEnvelope } from './envelope'
import type { Infer } from '@/common/schema'
import { flag, id, list, longText, name, number, oneOfOrDefault, optional, record, scalar, text } from '@/common/schema'

export const userRecord = record({
  id,
  name,
  alias: optional(name),
  telephone: optional(text),
  email: optional(text),
  gender: optional(number),
  motto: optional(text),
  /**
   * The id of the organisation in which this user is a colleague of the signed-in user; -1 if they aren't colleagues
   */
  organizationId: optional(number),
  /** The key that identifies this user in friend requests and greetings */
  userKey: optional(text),
  isVip: optional(flag),
  /** Where the user is a member: "kvt" is the sister platform, "qvpl" the partner platform; empty without a membership */
  userBoundType: optional(oneOfOrDefault(['', 'kvt', 'qvpl'], '')),
  /** The user's grade in live rooms, which rises with the diamonds spent on gifts */
  imGrade: optional(number),
  /** How much the user has donated to charity, in yuan */
  gyDonateAmount: optional(scalar),
  /** 1: members of a common group can't send this user a friend request from there, unless they own or manage it. */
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
  /** User id of the group's owner */
  uid: number,
  name,
  notice: optional(longText),
  state: optional(number),
  /** 1: nobody can join the group or be added to it. */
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
  /** The text that an official account's webhook receives when a user taps this menu item */
  code: optional(text),
  /** What tapping this menu item shows: the URL of a page, or the text of an automatic reply */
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

/** The first part of the account data: the user's friends and colleagues, muted chats, and rules for moments */
export const initialContacts = record({
  friendList: optional(list(userRecord)),
  bothList: optional(list(userRecord)),
  /** Colleagues who aren't friends. Those who are both are in `bothList`, all other friends in `friendList`. */
  contactList: optional(list(userRecord)),
  /** The chats and notices that the user has muted; `type` is one of `MUTE_TYPE`. */
  silentNotificationList: optional(list(record({
    targetId: number,
    type: number,
  }))),
  momentBlackedList: optional(list(number)),
  momentIgnoredList: optional(list(number)),
})
export type InitialContacts = Required<Infer<typeof initialContacts>>

/** The second part of the account data: the user's groups, followed official accounts, emoticons and organisation */
export const initialCommunities = record({
  groupList: optional(list(groupRecord)),
  microServerList: optional(list(officialRecord)),
  emoticonList: optional(list(emoticonPackage)),
  /** The user's organisation with its departments and members; missing if the user belongs to none */
  organization: optional(organizationRecord),
})
type Communities = Infer<typeof initialCommunities>
export type InitialCommunities = Required<Omit<Communities, 'organization'>> & Pick<Communities, 'organization'>

export type InitialAccountData = InitialContacts & InitialCommunities

export type AccountData = ApiEnvelope<Partial<InitialAccountData>>

/** The latest version of the app: its number, where to download it, and whether users must update */
export const newVersion = record({
  versionCode: number,
  url: text,
  force: flag,
})
export type NewVersion = Infer<typeof newVersion>

/**
 * Which posts a user's rule hides. `blacked`: the user's own, from `targetId`; `ignored`: those of `targetId`, from the
 * user
 */
export const POST_RULE = { blacked: 0, ignored: 1 } as const

/** A user's rule that hides moments and short posts */
export const momentRuleRecord = record({
  targetId: number,
  type: oneOfOrDefault([0, 1], 0),
})
export type MomentRuleRecord = Infer<typeof momentRuleRecord>
