import type { Id } from '@/common/ids'
import type { Infer } from '@/common/schema'
import { flag, id, longText, name, number, optional, record, text } from '@/common/schema'

/** A comment on a dynamic, or a reply to such a comment */
export const dynamicComment = record({
  id,
  uid: number,
  userName: name,
  avatar: text,
  content: longText,
  likeNum: number,
  isLike: flag,
  /** The number of replies to this comment */
  childCount: number,
  createTime: number,
  /** In a reply to another reply, the author of that other reply; missing in direct replies to the comment */
  recoverUid: optional(number),
  recoverName: optional(name),
})
export type DynamicComment = Infer<typeof dynamicComment>

export interface NewDynamicComment {
  momentId: Id
  /** The top-level comment to which a reply belongs; empty for a comment on the post itself */
  parentId: Id
  content: string
  /** 0: a comment on the post, 1: a reply to a comment */
  type: 0 | 1
  recoverUid: Id
  /** The comment or reply that a new reply answers */
  commentId: Id
  province?: string
  city?: string
}
