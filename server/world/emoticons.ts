/*
 * Keeps emoticon sets, the pictures in them and the users' subscriptions to them. Pictures and
 * subscriptions both name their set by `emoticonId`; the indexes lead from a set to its pictures
 * and from a user to that user's subscriptions.
 */
import type { Stored } from './collection'
import { defineCollection } from './collection'

export interface Emoticon extends Stored {
  name: string
  description: string
  type: number
  state: number
}

export interface EmoticonItem extends Stored {
  emoticonId: number
  name: string
  type: number
  /** How to draw the picture: which character, in which mood */
  drawing: [figure: number, mood: number]
}

export interface EmoticonSubscription extends Stored {
  uid: number
  emoticonId: number
}

export const emoticons = defineCollection<Emoticon>('emoticons')
export const emoticonItems = defineCollection<EmoticonItem>('emoticonItems')
export const emoticonItemsOf = emoticonItems.index(item => item.emoticonId)
export const emoticonSubscriptions = defineCollection<EmoticonSubscription>('emoticonSubscriptions')
export const emoticonSubscriptionsOf = emoticonSubscriptions.index(one => one.uid)
