import type { Stored } from './collection'
import type { InteractionNotice } from '@/wire/interaction'
import { defineCollection } from './collection'

/** An action of `from` that concerns `uid`, such as a like or comment */
export interface Interaction extends Stored, Pick<InteractionNotice, 'type' | 'childType'> {
  uid: number
  from: number
  dynamicId?: number
  commentId?: number
  /** A copy, because the comment may be deleted */
  commentContent?: string
  commentParentId?: number
  createTime: number
}

export const interactions = defineCollection<Interaction>('interactions')
export const interactionsOf = interactions.index(({ uid }) => uid)
