import type { Stored } from './collection'
import { defineCollection } from './collection'
import { hasBlockBetween } from './people'

export interface Comment extends Stored {
  uid: number
  dynamicId: number
  /** For a reply: the comment on the post to which it belongs */
  parentId?: number
  /** For a reply to another reply: the user who wrote that one */
  recoverUid?: number
  content: string
  createTime: number
}

interface CommentLike extends Stored {
  uid: number
  commentId: number
}

export const comments = defineCollection<Comment>('dynamicComments')
const commentsByPost = comments.index(({ dynamicId }) => dynamicId)
const repliesByComment = comments.index(({ parentId }) => parentId)

/**
 * Whether a comment is hidden because its author and the viewer have a block between them. A reply is also hidden by a
 * block between the viewer and the author of the comment to which it belongs. Doesn't check access to the post.
 */
export function isCommentHiddenByBlock({ uid, parentId }: Readonly<Comment>, viewer: number): boolean {
  const parent = comments.get(parentId ?? 0)
  return hasBlockBetween(uid, viewer) || (!!parent && hasBlockBetween(parent.uid, viewer))
}

const isVisibleTo = (viewer: number) => (comment: Readonly<Comment>) => !isCommentHiddenByBlock(comment, viewer)

/** The comments and replies on a post, without those of users who have blocked the viewer or are blocked */
export const visibleCommentsAndRepliesOn = (dynamicId: number, viewer: number) => commentsByPost(dynamicId).filter(isVisibleTo(viewer))
export const visibleRepliesTo = (id: number, viewer: number) => repliesByComment(id).filter(isVisibleTo(viewer))

export const commentLikes = defineCollection<CommentLike>('dynamicCommentLikes')
export const likesOfComment = commentLikes.index(({ commentId }) => commentId)
export const findCommentLike = (uid: number, commentId: number) => likesOfComment(commentId).find(like => like.uid === uid)

/** Deletes a comment, its replies and their likes. */
export function removeCommentWithReplies(id: number): void {
  repliesByComment(id).forEach(reply => removeCommentWithReplies(reply.id))
  likesOfComment(id).forEach(like => commentLikes.remove(like.id))
  comments.remove(id)
}

export const removeCommentsOn = (dynamicId: number) => commentsByPost(dynamicId).forEach(({ id }) => removeCommentWithReplies(id))
