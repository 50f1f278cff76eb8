import type { Id } from '@/common/ids'

export interface Whereabouts {
  lng: number
  lat: number
}

/** Somebody near the user */
export interface NearbyUser {
  id: number
  name: string
  motto: string
  /** 0 female, 1 male */
  gender?: number
  /** Addresses a greeting or a friend request */
  userKey: Id
  /** In kilometres */
  distance: number
}

/** Somebody who has greeted the user */
export interface Greeter extends NearbyUser {
  content: string
  /** 1: they are friends now. */
  greetState: number
}

export interface GreeterPage {
  totalPages: number
  content: Greeter[]
}

export interface GreetTotal {
  total: number
  /** Who greeted last */
  userId: number
}

/** "" finds everybody. */
export type GenderFilter = '' | 0 | 1
