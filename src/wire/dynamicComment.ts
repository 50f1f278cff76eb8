import type { Id } from '@/common/ids'
import type { Infer } from '@/common/schema'
import { flag, id, longText, name, number, optional, record, text } from '@/common/schema'

/** A comment on a post, or a reply to a comment */
export const dynamicComment = record({
  id,
  uid: number,
  userName: name,
  avatar: text,
  content: longText,
  likeNum: number,
  isLike: flag,
  /** The number of replies */
  childCount: number,
  createTime: number,
  /** The author of the reply to which this one responds, unless it responds to the comment itself */
  recoverUid: optional(number),
  recoverName: optional(name),
})
export type DynamicComment = Infer<typeof dynamicComment>

export interface NewComment {
  momentId: Id
  /** The parent comment; empty for comments on the post */
  parentId: Id
  content: string
  /** 0 comment, 1 reply */
  type: 0 | 1
  recoverUid: Id
  /** The comment or reply to which this one responds */
  commentId: Id
  province?: string
  city?: string
}
