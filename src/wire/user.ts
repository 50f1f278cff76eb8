import type { Read } from '@/common/read'
import { flag, id, list, longText, maybe, name, number, oneOf, record, scalar, text } from '@/common/read'
import { userRecord } from './account'

/** Whether the signed-in user follows somebody, and is followed back */
export const FOLLOWED = 0
export const MUTUAL = 1
export const NOT_FOLLOWED = 2

/** Somebody who can be chosen */
export const easyUser = record({ id, name })
export type EasyUser = Read<typeof easyUser>

/** Another user, as the signed-in one sees them */
export const userProfile = record({
  ...userRecord.entries,
  avatar: text,
  isVip: flag,
  gyDonateAmount: scalar,
  isFriend: flag,
  /** A friend request of the signed-in user waits for an answer. */
  isApply: flag,
  /** The user has blocked the signed-in one. */
  isOtherBlack: flag,
  /** An account of the customer service */
  isCustomer: flag,
  groupAdd: number,
  /** The signed-in user is shown what this one posts for everybody. */
  isDynamic: flag,
  eachOther: oneOf([0, 1, 2], 2),
  /** The user follows the signed-in one. */
  friendIsFans: flag,
  userFollowNum: number,
  userFansNum: number,
})
export type UserProfile = Read<typeof userProfile>

/** One friend request, sent or received */
const friendApplication = record({
  /** Who asks */
  fid: number,
  /** Who is asked */
  uid: number,
  name,
  userAvatar: text,
  gender: maybe(number),
  motto: text,
  message: longText,
  imgList: list(longText),
  distance: number,
  state: oneOf([0, 1, 2], 0),
})
export type FriendApplication = Read<typeof friendApplication>

export const friendApplicationPage = record({
  totalElements: number,
  content: list(friendApplication),
})
export type FriendApplicationPage = Read<typeof friendApplicationPage>

export const currentUser = record({
  id,
  name,
  telephone: text,
  motto: maybe(text),
  /** 0 female, 1 male */
  gender: maybe(number),
  /** 1: becomes the friend of whoever asks */
  verify: maybe(number),
  /** 1: can't be found by telephone */
  phoneAdd: maybe(number),
  /** 1: can't be added from a group */
  groupAdd: maybe(number),
  email: maybe(text),
  userKey: maybe(text),
  isVip: maybe(flag),
  /** Whose member */
  userBoundType: maybe(oneOf(['', 'kvt', 'qvpl'], '')),
  /** Grade in live rooms */
  imGrade: maybe(number),
  /** What the user gave to charity, in yuan */
  gyDonateAmount: maybe(scalar),
})
export type CurrentUser = Read<typeof currentUser>

export interface KvtUser {
  kvtUsername: string
  [field: string]: unknown
}

export interface KvtVipUser {
  autoDays: number
  [field: string]: unknown
}

/** The Daresk membership; `flag`: it runs. */
export const qvVip = record({
  flag,
})
export type QvVip = Read<typeof qvVip>

/** What mini-programs are told about the user */
export const registeredUser = record({
  id,
  name,
  telephone: text,
  userKey: text,
  /** Milliseconds */
  createTime: number,
  /** Empty without a bound account */
  kvtUsername: text,
})
export type RegisteredUser = Read<typeof registeredUser>
