import type { Read } from '@/common/read'
import { id, list, longText, maybe, name, number, record, text } from '@/common/read'

export interface Whereabouts {
  lng: number
  lat: number
}

/** Somebody near the user */
export const nearbyUser = record({
  id,
  name,
  motto: text,
  /** 0 female, 1 male */
  gender: maybe(number),
  /** Addresses a greeting or a friend request */
  userKey: text,
  /** In kilometres; missing while either of the two has no position */
  distance: maybe(number),
})
export type NearbyUser = Read<typeof nearbyUser>

/** Somebody who has greeted the user */
export const greeter = record({
  ...nearbyUser.entries,
  content: longText,
  /** 1: they are friends now. */
  greetState: number,
})
export type Greeter = Read<typeof greeter>

export const greeterPage = record({
  totalPages: number,
  content: list(greeter),
})
export type GreeterPage = Read<typeof greeterPage>

export const greetTotal = record({
  total: number,
  /** Who greeted last */
  userId: number,
})
export type GreetTotal = Read<typeof greetTotal>

/** "" finds everybody. */
export type GenderFilter = '' | 0 | 1
