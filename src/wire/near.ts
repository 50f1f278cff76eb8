import type { Infer } from '@/common/schema'
import { id, list, longText, name, number, optional, record, text } from '@/common/schema'

export interface GeoPosition {
  lng: number
  lat: number
}

/** A user near the signed-in one */
export const nearbyUser = record({
  id,
  name,
  motto: text,
  /** 0 female, 1 male */
  gender: optional(number),
  /** Used to send a greeting or friend request */
  userKey: text,
  /** In kilometres; missing if either position is unknown */
  distance: optional(number),
})
export type NearbyUser = Infer<typeof nearbyUser>

/** A user who has sent a greeting */
export const greeter = record({
  ...nearbyUser.entries,
  content: longText,
  /** 1: has become a friend */
  greetState: number,
})
export type Greeter = Infer<typeof greeter>

export const greeterPage = record({
  totalPages: number,
  content: list(greeter),
})
export type GreeterPage = Infer<typeof greeterPage>

export const greetTotal = record({
  total: number,
  /** The user who sent the latest greeting */
  userId: number,
})
export type GreetTotal = Infer<typeof greetTotal>

/** "" finds everyone. */
export type GenderFilter = '' | 0 | 1
