import type { Stored } from './collection'
import type { InteractionNotice } from '@/wire/interaction'
import { defineCollection } from './collection'

/** A like, comment or other action by `from`, listed among the interactions of user `uid` */
export interface Interaction extends Stored, Pick<InteractionNotice, 'type' | 'childType'> {
  uid: number
  from: number
  dynamicId?: number
  commentId?: number
  /** The comment's text. A copy, because the comment may be deleted. */
  commentContent?: string
  commentParentId?: number
  createTime: number
}

export const interactions = defineCollection<Interaction>('interactions')
export const interactionsOf = interactions.index(({ uid }) => uid)
