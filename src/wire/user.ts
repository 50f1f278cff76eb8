import type { Infer } from '@/common/schema'
import { flag, id, list, longText, name, number, oneOfOrDefault, optional, record, scalar, text } from '@/common/schema'
import { userRecord } from './account'

export const MAX_NAME_LENGTH = 16
export const MAX_MOTTO_LENGTH = 50

/** Whether the signed-in user follows another user: without being followed back, mutually, or not at all */
export const FOLLOWED = 0
export const MUTUAL = 1
export const NOT_FOLLOWED = 2

/** A user with only id and name, as in the list of friends who may watch a broadcast */
export const easyUser = record({ id, name })
export type EasyUser = Infer<typeof easyUser>

/** The profile of a user, as the signed-in user sees it */
export const userProfile = record({
  ...userRecord.entries,
  avatar: text,
  isVip: flag,
  gyDonateAmount: scalar,
  isFriend: flag,
  /** Whether the signed-in user has sent a friend request that is still pending */
  isApply: flag,
  /** Whether this user has blocked the signed-in user */
  isOtherBlack: flag,
  /** Whether this user works in customer service */
  isCustomer: flag,
  groupAdd: number,
  /** Whether the signed-in user may see this user's dynamics */
  isDynamic: flag,
  eachOther: oneOfOrDefault([0, 1, 2], 2),
  /** Whether this user follows the signed-in user */
  friendIsFans: flag,
  userFollowNum: number,
  userFansNum: number,
})
export type UserProfile = Infer<typeof userProfile>

/** A friend request that the signed-in user has sent or received */
const friendApplication = record({
  /** The user who sent the friend request */
  fid: number,
  /** The user who received the friend request */
  uid: number,
  name,
  userAvatar: text,
  gender: optional(number),
  motto: text,
  message: longText,
  imgList: list(longText),
  distance: number,
  state: oneOfOrDefault([0, 1, 2], 0),
})
export type FriendApplication = Infer<typeof friendApplication>

export const friendApplicationPage = record({
  totalElements: number,
  content: list(friendApplication),
})
export type FriendApplicationPage = Infer<typeof friendApplicationPage>

export const currentUser = record({
  id,
  name,
  telephone: text,
  motto: optional(text),
  /** The user's gender: 0 female, 1 male */
  gender: optional(number),
  /** 1: friend requests to this user are accepted automatically. */
  verify: optional(number),
  /** 1: others can't find the user by telephone number. */
  phoneAdd: optional(number),
  /** 1: members of a common group can't send this user a friend request from there, unless they own or manage it. */
  groupAdd: optional(number),
  email: optional(text),
  userKey: optional(text),
  isVip: optional(flag),
  /** Where the user is a member: "kvt" is the sister platform, "qvpl" the partner platform; empty without a membership */
  userBoundType: optional(oneOfOrDefault(['', 'kvt', 'qvpl'], '')),
  /** The user's grade in live rooms, which rises with the diamonds spent on gifts */
  imGrade: optional(number),
  /** How much the user has donated to charity, in yuan */
  gyDonateAmount: optional(scalar),
})
export type CurrentUser = Infer<typeof currentUser>

export interface KvtUser {
  kvtUsername: string
  [field: string]: unknown
}

export interface KvtVipUser {
  autoDays: number
  [field: string]: unknown
}

/** Whether the user has an active membership on the sister or the partner platform */
export const qvVip = record({
  flag,
})
export type QvVip = Infer<typeof qvVip>

/** The user data that mini programs receive, in addition to the user's tokens */
export const miniProgramUser = record({
  id,
  name,
  telephone: text,
  userKey: text,
  /** When the user registered, in milliseconds since 1970 */
  createTime: number,
  /** The name of the user's linked account on the sister platform; empty if none is linked */
  kvtUsername: text,
})
export type MiniProgramUser = Infer<typeof miniProgramUser>
