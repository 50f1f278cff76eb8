import type { Stored } from './collection'
import { collection } from './collection'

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
  /** Which figure shows which mood */
  drawing: [figure: number, mood: number]
}

export interface EmoticonSubscription extends Stored {
  uid: number
  emoticonId: number
}

export const emoticons = collection<Emoticon>('emoticons')
export const emoticonItems = collection<EmoticonItem>('emoticonItems')
export const emoticonItemsOf = emoticonItems.index(item => item.emoticonId)
export const emoticonSubscriptions = collection<EmoticonSubscription>('emoticonSubscriptions')
export const emoticonSubscriptionsOf = emoticonSubscriptions.index(one => one.uid)
