/*
 * Keeps announced broadcasts, found by the announcing user, and the sign-ups for them, found by
 * announcement.
 */
import type { Stored } from './collection'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { defineCollection } from './collection'

export type Foreshow = Stored & Omit<ImRoomForeshow, 'userName' | 'foreshowUserCount' | 'isForeshow'>

export const foreshows = defineCollection<Foreshow>('foreshows')
export const foreshowsOf = foreshows.index(foreshow => foreshow.userId)

/** A user has signed up for an announced broadcast. */
export interface Reservation extends Stored {
  /**
   * Id of the announcement; `reservationsFor` takes the same id and returns the sign-ups for it.
   */
  foreshow: number
  uid: number
}

export const reservations = defineCollection<Reservation>('foreshowReservations')
export const reservationsFor = reservations.index(({ foreshow }) => foreshow)
