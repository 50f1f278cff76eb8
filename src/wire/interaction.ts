import type { Infer } from '@/common/schema'
import { flag, id, longText, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'
/** Kinds of notices about dynamics: likes, new followers, comments received and sent, and saved posts */
export const INTERACTION = { like: 1, follow: 2, received: 3, sent: 4, collect: 5 } as const

/** What exactly a notice is about: a liked post or comment, or a comment or reply that was received or sent */
export const INTERACTION_PART = { post: 10, comment: 11, onPost: 30, onComment: 31, sentOnPost: 40, sentOnComment: 41 } as const

export const interactionNotice = record({
  id,
  type: oneOfOrDefault(Object.values(INTERACTION), INTERACTION.like),
  childType: number,
  /** The id of the post that the notice is about, and the user id of its author */
  businessId: number,
  momentUserId: number,
  /** Whether the user can still see the post: 0 available, 1 deleted or hidden, 2 taken down */
  momentIsDel: oneOfOrDefault([0, 1, 2], 0),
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
    /** URL of the post's first picture or of its video's preview, or the text of a post without either */
    cover: longText,
    coverType: oneOfOrDefault(['arr', 'image', 'video'], 'arr'),
  }),
})
export type InteractionNotice = Infer<typeof interactionNotice>
