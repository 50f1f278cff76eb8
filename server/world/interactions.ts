import type { Stored } from './collection'
import type { InteractionNotice } from '@/wire/interaction'
import { collection } from './collection'

/** `from` did something that concerns `uid`. */
export interface Interaction extends Stored, Pick<InteractionNotice, 'type' | 'childType'> {
  uid: number
  from: number
  dynamicId?: number
  commentId?: number
  /** As it was, for the comment may go */
  commentContent?: string
  commentParentId?: number
  createTime: number
}

export const interactions = collection<Interaction>('interactions')
export const interactionsOf = interactions.index(({ uid }) => uid)
