import type { Read } from '@/common/read'
import { flag, id, longText, maybe, name, number, oneOf, record, text } from '@/common/read'
/** What others did with the user's posts and comments */
export const INTERACTION = { like: 1, follow: 2, received: 3, sent: 4, collect: 5 } as const

/** A post or a comment was liked, a post or a comment was answered, the user answered one */
export const INTERACTION_PART = { post: 10, comment: 11, onPost: 30, onComment: 31, sentOnPost: 40, sentOnComment: 41 } as const

export const interactionNotice = record({
  id,
  type: oneOf(Object.values(INTERACTION), INTERACTION.like),
  childType: number,
  /** The post, and its author */
  businessId: number,
  momentUserId: number,
  /** 0 it is there, 1 deleted, 2 taken down */
  momentIsDel: oneOf([0, 1, 2], 0),
  commentIsDel: flag,
  isCommentLike: flag,
  createTime: number,
  messageInteractContent: record({
    sendUserId: number,
    sendUserName: name,
    sendUserAvatar: text,
    receiveUserAvatar: text,
    commentId: maybe(number),
    commentParentId: maybe(number),
    commentContent: maybe(longText),
    /** A picture's address, or the words of a post without one */
    cover: longText,
    coverType: oneOf(['arr', 'image', 'video'], 'arr'),
  }),
})
export type InteractionNotice = Read<typeof interactionNotice>
