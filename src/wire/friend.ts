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

/** The `state` of a friend request */
export const REQUEST_PENDING = 0
export const REQUEST_ACCEPTED = 1
export const REQUEST_REFUSED = 2

export interface FriendApplicationForm {
  id: Id
  /** The user to add, identified by the `userKey` from their profile. 0 if the app knows only their `id`. */
  userKey: Id
  /** The group from which the friend request is sent; 0 if the user was found elsewhere */
  groupId: Id
  message: string
  lng: number
  lat: number
}

/** The response to accepting a friend request. `timestamp` is the server time at which the friendship began. */
export type AcceptedFriendship = ApiEnvelope & { timestamp: number }
