/** What others did with the user's posts and comments */
export const INTERACTION = { like: 1, follow: 2, received: 3, sent: 4, collect: 5 } as const

/** A post or a comment was liked, a post or a comment was answered, the user answered one */
export const INTERACTION_PART = { post: 10, comment: 11, onPost: 30, onComment: 31, sentOnPost: 40, sentOnComment: 41 } as const

export interface InteractionNotice {
  id: number
  type: typeof INTERACTION[keyof typeof INTERACTION]
  childType: number
  /** The post, and its author */
  businessId: number
  momentUserId: number
  /** 0 it is there, 1 deleted, 2 taken down */
  momentIsDel: 0 | 1 | 2
  commentIsDel: boolean
  isCommentLike: boolean
  createTime: number
  messageInteractContent: {
    sendUserId: number
    sendUserName: string
    sendUserAvatar: string
    receiveUserAvatar: string
    commentId?: number
    commentParentId?: number
    commentContent?: string
    /** A picture's address, or the words of a post without one */
    cover: string
    coverType: 'arr' | 'image' | 'video'
  }
}
