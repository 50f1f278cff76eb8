import type { Stored } from './collection'
import { collection } from './collection'

export interface Comment extends Stored {
  uid: number
  dynamicId: number
  /** The comment below which a reply stands */
  parentId?: number
  /** Whom a reply answers, when that isn't the author of the comment above it */
  recoverUid?: number
  content: string
  createTime: number
}

interface CommentLike extends Stored {
  uid: number
  commentId: number
}

export const comments = collection<Comment>('dynamicComments')
export const commentsOn = comments.index(({ dynamicId }) => dynamicId)
export const repliesTo = comments.index(({ parentId }) => parentId)

export const commentLikes = collection<CommentLike>('dynamicCommentLikes')
export const likesOfComment = commentLikes.index(({ commentId }) => commentId)
export const findCommentLike = (uid: number, commentId: number) => likesOfComment(commentId).find(like => like.uid === uid)

/** A comment goes with its replies, and each with its likes. */
export function removeComment(id: number): void {
  repliesTo(id).forEach(reply => removeComment(reply.id))
  likesOfComment(id).forEach(like => commentLikes.remove(like.id))
  comments.remove(id)
}
