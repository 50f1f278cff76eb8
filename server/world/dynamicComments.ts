import type { Stored } from './collection'
import { defineCollection } from './collection'
import { hasBlockBetween } from './people'

export interface Comment extends Stored {
  uid: number
  dynamicId: number
  /** The comment that a reply belongs to */
  parentId?: number
  /** Whom a reply addresses, if not the author of that comment */
  recoverUid?: number
  content: string
  createTime: number
}

interface CommentLike extends Stored {
  uid: number
  commentId: number
}

export const comments = defineCollection<Comment>('dynamicComments')
const onDynamic = comments.index(({ dynamicId }) => dynamicId)
const below = comments.index(({ parentId }) => parentId)

/** Whether neither the author nor, for a reply, the comment's author has a block with the viewer */
export function maySeeComment({ uid, parentId }: Readonly<Comment>, viewer: number): boolean {
  const parent = comments.get(parentId ?? 0)
  return !hasBlockBetween(uid, viewer) && (!parent || !hasBlockBetween(parent.uid, viewer))
}

const seenBy = (viewer: number) => (comment: Readonly<Comment>) => maySeeComment(comment, viewer)

/** The comments on a post, without those of users who have blocked the viewer or are blocked */
export const commentsOn = (dynamicId: number, viewer: number) => onDynamic(dynamicId).filter(seenBy(viewer))
export const repliesTo = (id: number, viewer: number) => below(id).filter(seenBy(viewer))

export const commentLikes = defineCollection<CommentLike>('dynamicCommentLikes')
export const likesOfComment = commentLikes.index(({ commentId }) => commentId)
export const findCommentLike = (uid: number, commentId: number) => likesOfComment(commentId).find(like => like.uid === uid)

/** Deletes a comment, its replies and their likes. */
export function removeComment(id: number): void {
  below(id).forEach(reply => removeComment(reply.id))
  likesOfComment(id).forEach(like => commentLikes.remove(like.id))
  comments.remove(id)
}

export const removeCommentsOn = (dynamicId: number) => onDynamic(dynamicId).forEach(({ id }) => removeComment(id))
