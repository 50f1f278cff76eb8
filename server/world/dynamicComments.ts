import type { Stored } from './collection'
import { collection } from './collection'
import { areApart } from './people'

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
const onDynamic = comments.index(({ dynamicId }) => dynamicId)
const below = comments.index(({ parentId }) => parentId)

/** A reply goes with the comment that it stands below. */
export function maySeeComment({ uid, parentId }: Readonly<Comment>, viewer: number): boolean {
  const parent = comments.get(parentId ?? 0)
  return !areApart(uid, viewer) && (!parent || !areApart(parent.uid, viewer))
}

const seenBy = (viewer: number) => (comment: Readonly<Comment>) => maySeeComment(comment, viewer)

/** What is said about a post, without the words of people who don't want to know each other */
export const commentsOn = (dynamicId: number, viewer: number) => onDynamic(dynamicId).filter(seenBy(viewer))
export const repliesTo = (id: number, viewer: number) => below(id).filter(seenBy(viewer))

export const commentLikes = collection<CommentLike>('dynamicCommentLikes')
export const likesOfComment = commentLikes.index(({ commentId }) => commentId)
export const findCommentLike = (uid: number, commentId: number) => likesOfComment(commentId).find(like => like.uid === uid)

/** A comment goes with its replies, and each with its likes. */
export function removeComment(id: number): void {
  below(id).forEach(reply => removeComment(reply.id))
  likesOfComment(id).forEach(like => commentLikes.remove(like.id))
  comments.remove(id)
}

export const removeCommentsOn = (dynamicId: number) => onDynamic(dynamicId).forEach(({ id }) => removeComment(id))
