import type { ApiEnvelope } from './envelope'
import type { Id } from '@/common/ids'
import type { Read } from '@/common/read'
import { list, maybe, record, text } from '@/common/read'
import { userRecord } from './account'

export const blackLists = record({
  /** Whom the user blocked */
  myBlackList: maybe(list(userRecord)),
  /** Who blocked the user */
  friendBlackList: maybe(list(userRecord)),
})
export type BlackLists = Read<typeof blackLists>

export const foundUser = record({ ...userRecord.entries, userKey: text })
export type FoundUser = Read<typeof foundUser>

/** What became of somebody's wish to be a friend */
export const WAITING = 0
export const ACCEPTED = 1
export const REFUSED = 2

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
