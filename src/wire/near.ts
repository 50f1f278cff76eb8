import type { Infer } from '@/common/schema'
import { id, list, longText, name, number, optional, record, text } from '@/common/schema'

export interface GeoPosition {
  lng: number
  lat: number
}

/** A user found near the signed-in user's position */
export const nearbyUser = record({
  id,
  name,
  motto: text,
  /** The user's gender: 0 female, 1 male */
  gender: optional(number),
  /** The key that identifies this user in greetings and friend requests */
  userKey: text,
  /** The distance to this user in kilometres; missing if either user's position is unknown */
  distance: optional(number),
})
export type NearbyUser = Infer<typeof nearbyUser>

/** A user who has sent the signed-in user a greeting from the page of people nearby */
export const greeter = record({
  ...nearbyUser.entries,
  content: longText,
  /** 1: this user is a friend of the signed-in user by now. */
  greetState: number,
})
export type Greeter = Infer<typeof greeter>

export const greeterPage = record({
  totalPages: number,
  content: list(greeter),
})
export type GreeterPage = Infer<typeof greeterPage>

export const greetTotalRecord = record({
  total: number,
  /** The user who sent the latest unread greeting; 0 if all are read */
  userId: number,
})
export type GreetTotal = Infer<typeof greetTotalRecord>

/** The gender of the people to find nearby: 0 female, 1 male, "" everyone */
export type GenderFilter = '' | 0 | 1
