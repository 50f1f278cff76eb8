import type { UserRecord } from './account'

/** Whether the signed-in user follows somebody, and is followed back */
export const FOLLOWED = 0
export const MUTUAL = 1
export const NOT_FOLLOWED = 2

/** Another user, as the signed-in one sees them */
export interface UserProfile extends UserRecord {
  avatar: string
  isVip: boolean
  gyDonateAmount: number | string
  isFriend: boolean
  /** A friend request of the signed-in user waits for an answer. */
  isApply: boolean
  /** The user has blocked the signed-in one. */
  isOtherBlack: boolean
  /** An account of the customer service */
  isCustomer: boolean
  groupAdd: number
  /** The signed-in user is shown what this one posts for everybody. */
  isDynamic: boolean
  eachOther: typeof FOLLOWED | typeof MUTUAL | typeof NOT_FOLLOWED
  /** The user follows the signed-in one. */
  friendIsFans: boolean
  userFollowNum: number
  userFansNum: number
}

/** One friend request, sent or received */
export interface FriendApplication {
  /** Who asks */
  fid: number
  /** Who is asked */
  uid: number
  name: string
  userAvatar: string
  gender?: number
  motto: string
  message: string
  imgList: string[]
  distance: number
  state: 0 | 1 | 2
}

export interface FriendApplicationPage {
  totalElements: number
  content: FriendApplication[]
}

export interface CurrentUser {
  id: number
  name: string
  telephone: string
  motto?: string
  /** 0 female, 1 male */
  gender?: number
  /** 1: becomes the friend of whoever asks */
  verify?: number
  /** 1: can't be found by telephone */
  phoneAdd?: number
  /** 1: can't be added from a group */
  groupAdd?: number
  email?: string
  userKey?: string
  isVip?: boolean
  /** Whose member */
  userBoundType?: '' | 'kvt' | 'qvpl'
  /** Grade in live rooms */
  imGrade?: number
  /** What the user gave to charity, in yuan */
  gyDonateAmount?: number | string
}

export interface KvtUser {
  kvtUsername: string
  [field: string]: unknown
}

export interface KvtVipUser {
  autoDays: number
  [field: string]: unknown
}

/** The Daresk membership; `flag`: it runs. */
export interface QvVip {
  flag: boolean
}

/** What mini-programs are told about the user */
export interface RegisteredUser {
  id: number
  name: string
  telephone: string
  userKey: string
  /** Milliseconds */
  createTime: number
  /** Empty without a bound account */
  kvtUsername: string
}
