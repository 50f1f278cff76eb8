import type { UserRecord } from './account'
import type { ApiEnvelope } from './envelope'
import type { Id } from '@/common/ids'

export interface BlackLists {
  /** Whom the user blocked */
  myBlackList?: UserRecord[]
  /** Who blocked the user */
  friendBlackList?: UserRecord[]
}

export type FoundUser = UserRecord & { userKey: string }

export interface FriendApplicationForm {
  id: Id
  /** 0 when only the id is known */
  userKey: Id
  /** The group in which the two met; 0 for none */
  groupId: Id
  message: string
  lng: number
  lat: number
}

/** `timestamp`: when the friendship began, by the server's clock */
export type Agreed = ApiEnvelope & { timestamp: number }
