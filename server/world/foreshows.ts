import type { Stored } from './collection'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { collection } from './collection'

export type Foreshow = Stored & Omit<ImRoomForeshow, 'userName' | 'foreshowUserCount' | 'isForeshow'>

export const foreshows = collection<Foreshow>('foreshows')
export const foreshowsOf = foreshows.index(foreshow => foreshow.userId)

/** Somebody waits for a broadcast. */
export interface Reservation extends Stored {
  foreshow: number
  uid: number
}

export const reservations = collection<Reservation>('foreshowReservations')
export const reservationsFor = reservations.index(({ foreshow }) => foreshow)
