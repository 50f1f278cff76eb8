import type { Infer } from '@/common/schema'
import { flag, id, longText, name, number, oneOf, optional, record, text } from '@/common/schema'
/** The kinds of interaction notices */
export const INTERACTION = { like: 1, follow: 2, received: 3, sent: 4, collect: 5 } as const

/** What was liked or commented on */
export const INTERACTION_PART = { post: 10, comment: 11, onPost: 30, onComment: 31, sentOnPost: 40, sentOnComment: 41 } as const

export const interactionNotice = record({
  id,
  type: oneOf(Object.values(INTERACTION), INTERACTION.like),
  childType: number,
  /** The post and its author */
  businessId: number,
  momentUserId: number,
  /** 0 available, 1 deleted, 2 taken down */
  momentIsDel: oneOf([0, 1, 2], 0),
  commentIsDel: flag,
  isCommentLike: flag,
  createTime: number,
  messageInteractContent: record({
    sendUserId: number,
    sendUserName: name,
    sendUserAvatar: text,
    receiveUserAvatar: text,
    commentId: optional(number),
    commentParentId: optional(number),
    commentContent: optional(longText),
    /** A picture's URL, or the text of a post without pictures */
    cover: longText,
    coverType: oneOf(['arr', 'image', 'video'], 'arr'),
  }),
})
export type InteractionNotice = Infer<typeof interactionNotice>
