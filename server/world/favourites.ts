import type { Stored } from './collection'
import { defineCollection } from './collection'

/** A message that a user saved from a chat */
export interface StoredFavourite extends Stored {
  uid: number
  format: number
  content: string
  extra: string
  createTime: number
}

export const favourites = defineCollection<StoredFavourite>('favourites')
export const favouritesOf = favourites.index(favourite => favourite.uid)
