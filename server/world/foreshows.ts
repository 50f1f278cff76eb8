import type { Stored } from './collection'
import type { ImRoomForeshow } from '@/wire/dynamics'
import { collection } from './collection'

export type Foreshow = Stored & ImRoomForeshow

export const foreshows = collection<Foreshow>('foreshows')
export const foreshowsOf = foreshows.index(foreshow => foreshow.userId)
