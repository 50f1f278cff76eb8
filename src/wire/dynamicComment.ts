import type { Id } from '@/common/ids'

/** A comment on a post, or a reply to one */
export interface DynamicComment {
  id: number
  uid: number
  userName: string
  avatar: string
  content: string
  likeNum: number
  isLike: boolean
  /** How many replies it has */
  childCount: number
  createTime: number
  /** Whom a reply answers, when that isn't the comment itself */
  recoverUid?: number
  recoverName?: string
}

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
