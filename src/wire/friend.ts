import type { ApiEnvelope } from './envelope'
import type { Id } from '@/common/ids'
import type { Infer } from '@/common/schema'
import { list, optional, record, text } from '@/common/schema'
import { userRecord } from './account'

export const blackLists = record({
  /** Users whom the signed-in user has blocked */
  myBlackList: optional(list(userRecord)),
  /** Users who have blocked the signed-in user */
  friendBlackList: optional(list(userRecord)),
})
export type BlackLists = Infer<typeof blackLists>

export const foundUser = record({ ...userRecord.entries, userKey: text })
export type FoundUser = Infer<typeof foundUser>

/** The states of a friend request */
export const REQUEST_PENDING = 0
export const REQUEST_ACCEPTED = 1
export const REQUEST_REFUSED = 2

export interface FriendApplicationForm {
  id: Id
  /** 0 if only the id is known */
  userKey: Id
  /** The group in which the users met; 0 for none */
  groupId: Id
  message: string
  lng: number
  lat: number
}

/** `timestamp` is the server time at which the friendship began. */
export type AcceptedFriendship = ApiEnvelope & { timestamp: number }
