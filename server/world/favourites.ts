import type { Stored } from './collection'
import { collection } from './collection'

/** What a user saved out of chats */
export interface Favourite extends Stored {
  uid: number
  format: number
  content: string
  extra: string
  createTime: number
}

export const favourites = collection<Favourite>('favourites')
export const favouritesOf = favourites.index(favourite => favourite.uid)
