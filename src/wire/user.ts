import type { Infer } from '@/common/schema'
import { flag, id, list, longText, name, number, oneOf, optional, record, scalar, text } from '@/common/schema'
import { userRecord } from './account'

export const MAX_NAME_LENGTH = 16
export const MAX_MOTTO_LENGTH = 50

/** Whether the signed-in user follows another user: only that way, mutually, or not at all */
export const FOLLOWED = 0
export const MUTUAL = 1
export const NOT_FOLLOWED = 2

/** Somebody who can be chosen */
export const easyUser = record({ id, name })
export type EasyUser = Infer<typeof easyUser>

/** The profile of another user */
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
  /** Whether the signed-in user sees this user's public posts */
  isDynamic: flag,
  eachOther: oneOf([0, 1, 2], 2),
  /** Whether this user follows the signed-in user */
  friendIsFans: flag,
  userFollowNum: number,
  userFansNum: number,
})
export type UserProfile = Infer<typeof userProfile>

/** A friend request, sent or received */
const friendApplication = record({
  /** The user who sent it */
  fid: number,
  /** The user who received it */
  uid: number,
  name,
  userAvatar: text,
  gender: optional(number),
  motto: text,
  message: longText,
  imgList: list(longText),
  distance: number,
  state: oneOf([0, 1, 2], 0),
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
  /** 0 female, 1 male */
  gender: optional(number),
  /** 1: accepts all friend requests automatically */
  verify: optional(number),
  /** 1: can't be found by telephone number */
  phoneAdd: optional(number),
  /** 1: can't be added from a group */
  groupAdd: optional(number),
  email: optional(text),
  userKey: optional(text),
  isVip: optional(flag),
  /** The platform that provides the user's membership */
  userBoundType: optional(oneOf(['', 'kvt', 'qvpl'], '')),
  /** The grade in live rooms */
  imGrade: optional(number),
  /** The user's total of donations in yuan */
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

/** Whether the Daresk membership is active */
export const qvVip = record({
  flag,
})
export type QvVip = Infer<typeof qvVip>

/** The user data that mini-programs receive */
export const miniProgramUser = record({
  id,
  name,
  telephone: text,
  userKey: text,
  /** In milliseconds */
  createTime: number,
  /** Empty without a linked account */
  kvtUsername: text,
})
export type MiniProgramUser = Infer<typeof miniProgramUser>
