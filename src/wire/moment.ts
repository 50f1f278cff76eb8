import type { ApiEnvelope } from './envelope'
import type { Infer } from '@/common/schema'
import { flag, id, list, longText, name, number, optional, record, scalar } from '@/common/schema'

/** Who can see a moment: all friends, only the author, the chosen friends, or all friends except the chosen ones */
export const VISIBLE_TO_FRIENDS = 0
export const VISIBLE_TO_AUTHOR = 1
export const VISIBLE_TO_CHOSEN = 2
export const HIDDEN_FROM_CHOSEN = 3
export type MomentVisibility = typeof VISIBLE_TO_FRIENDS | typeof VISIBLE_TO_AUTHOR | typeof VISIBLE_TO_CHOSEN | typeof HIDDEN_FROM_CHOSEN

/** What a moment contains: a single picture, a video, only text, or several pictures */
export const MOMENT_TYPE = { picture: 0, video: 2, text: 3, pictures: 4 } as const

export const MOMENT_LIMITS = { text: 2000, pictures: 9 } as const

export const COMMENT = 0
export const REPLY = 1
export const LIKE = 2

/** A comment on a moment, a reply to a comment, or a like */
export const momentComment = record({
  id,
  momentId: number,
  uid: number,
  /** One of `COMMENT`, `REPLY` and `LIKE` */
  type: number,
  /** The comment's text, with codes for emojis; missing for likes */
  content: optional(longText),
  /** The comment or reply that a reply answers; missing otherwise */
  parentId: optional(number),
  /** Whether the comment was deleted. A deleted comment with replies stays as an entry without text. */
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
  /** JSON of the moment's picture, list of pictures, or video; missing if it has only text */
  content?: string
  /** JSON with the author's phone model and, if only some friends may see the moment, the chosen friends */
  metadata: string
  text: string
  visibleType: MomentVisibility
}

export const momentPost = record({
  id,
  uid: number,
  type: number,
  /** JSON of the moment's picture, list of pictures, or video; missing if it has only text */
  content: optional(longText),
  metadata: longText,
  text: longText,
  visibleType: optional(number),
  lng: optional(scalar),
  lat: optional(scalar),
  address: optional(name),
  addressName: optional(name),
  /** When the moment was published, in milliseconds since 1970 */
  createTime: number,
  commentList: optional(list(momentComment)),
})
export type MomentPost = Infer<typeof momentPost>

/** A page of moments. `countPage` is the number of pages; the first page is 0. */
export type MomentPage = ApiEnvelope<MomentPost[]> & { countPage: number, page: { countPage: number } }

/** The response to a new comment or like on a moment. `data` is its id on the server, `timestamp` its server time. */
export type CreatedCommentReply = ApiEnvelope<number> & { timestamp: number }

export type NewMomentComment = Pick<MomentComment, 'momentId' | 'type' | 'content'> & Partial<Pick<MomentComment, 'uid' | 'parentId'>>
