import type { ApiEnvelope } from './envelope'
import type { Infer } from '@/common/schema'
import { flag, id, list, longText, name, number, optional, record, scalar } from '@/common/schema'

/** The audience of a moment: all friends, only the author, the chosen friends, or all friends except those */
export const VISIBLE_TO_FRIENDS = 0
export const VISIBLE_TO_AUTHOR = 1
export const VISIBLE_TO_CHOSEN = 2
export const HIDDEN_FROM_CHOSEN = 3
export type MomentVisibility = typeof VISIBLE_TO_FRIENDS | typeof VISIBLE_TO_AUTHOR | typeof VISIBLE_TO_CHOSEN | typeof HIDDEN_FROM_CHOSEN

/** The kinds of media in a moment */
export const MOMENT_TYPE = { picture: 0, video: 2, text: 3, pictures: 4 } as const

export const MOMENT_LIMITS = { text: 2000, pictures: 9 } as const

export const COMMENT = 0
export const REPLY = 1
export const LIKE = 2

/** A comment, reply or like of a moment */
export const momentComment = record({
  id,
  momentId: number,
  uid: number,
  /** 0 comment, 1 reply, 2 like */
  type: number,
  /** Text with emoji codes; missing for likes */
  content: optional(longText),
  /** The comment to which a reply responds */
  parentId: optional(number),
  /** Whether the comment was deleted but kept because of its replies */
  deleted: optional(flag),
  createTime: number,
})
export type MomentComment = Infer<typeof momentComment>

export interface MomentLocation {
  lng: number | string
  lat: number | string
  address: string
  addressName: string
}

export interface NewMoment extends Partial<MomentLocation> {
  type: number
  /** JSON of a picture, a list of pictures, or a video */
  content?: string
  /** JSON with the phone model and the friends chosen for a limited visibility */
  metadata: string
  text: string
  visibleType: MomentVisibility
}

export const momentPost = record({
  id,
  uid: number,
  type: number,
  /** JSON of a picture, a list of pictures, or a video */
  content: optional(longText),
  metadata: longText,
  text: longText,
  visibleType: optional(number),
  lng: optional(scalar),
  lat: optional(scalar),
  address: optional(name),
  addressName: optional(name),
  /** In milliseconds */
  createTime: number,
  commentList: optional(list(momentComment)),
})
export type MomentPost = Infer<typeof momentPost>

/** Pages start at 0. */
export type MomentPage = ApiEnvelope<MomentPost[]> & { countPage: number, page: { countPage: number } }

/** `data` is the server's id of the comment, `timestamp` its time. */
export type CreatedCommentReply = ApiEnvelope<number> & { timestamp: number }

export type NewComment = Pick<MomentComment, 'momentId' | 'type' | 'content'> & Partial<Pick<MomentComment, 'uid' | 'parentId'>>
