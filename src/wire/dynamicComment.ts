import type { Id } from '@/common/ids'
import type { Read } from '@/common/read'
import { flag, id, longText, maybe, name, number, record, text } from '@/common/read'

/** A comment on a post, or a reply to one */
export const dynamicComment = record({
  id,
  uid: number,
  userName: name,
  avatar: text,
  content: longText,
  likeNum: number,
  isLike: flag,
  /** How many replies it has */
  childCount: number,
  createTime: number,
  /** Whom a reply answers, when that isn't the comment itself */
  recoverUid: maybe(number),
  recoverName: maybe(name),
})
export type DynamicComment = Read<typeof dynamicComment>

export interface NewComment {
  momentId: Id
  /** The comment below which it stands; empty for one on the post */
  parentId: Id
  content: string
  /** 0 on the post, 1 a reply */
  type: 0 | 1
  recoverUid: Id
  /** What it answers */
  commentId: Id
  province?: string
  city?: string
}
