import type { ApiEnvelope } from './envelope'
import type { Read } from '@/common/read'
import { flag, id, list, longText, maybe, name, number, record, scalar } from '@/common/read'

/** Who sees a moment: all friends, nobody else, the chosen friends, or all but those */
export const ALL_FRIENDS = 0
export const ONLY_ME = 1
export const SOME = 2
export const SOME_NOT = 3
export type MomentVisibility = typeof ALL_FRIENDS | typeof ONLY_ME | typeof SOME | typeof SOME_NOT

/** What a moment shows beside its text */
export const MOMENT_TYPE = { picture: 0, video: 2, text: 3, pictures: 4 } as const

export const COMMENT = 0
export const REPLY = 1
export const LIKE = 2

/** One entry under a moment */
export const momentComment = record({
  id,
  momentId: number,
  uid: number,
  /** 0 a comment, 1 a reply, 2 a like */
  type: number,
  /** Plain text with the codes of faces; likes have none. */
  content: maybe(longText),
  /** What a reply answers to */
  parentId: maybe(number),
  /** The comment was deleted, and keeps its place because others have replied to it. */
  deleted: maybe(flag),
  createTime: number,
})
export type MomentComment = Read<typeof momentComment>

export interface MomentPlace {
  lng: number | string
  lat: number | string
  address: string
  addressName: string
}

export interface NewMoment extends Partial<MomentPlace> {
  type: number
  /** JSON: one picture, a list of them, or a video */
  content?: string
  /** JSON: the phone, and the friends of a partial choice */
  metadata: string
  text: string
  visibleType: MomentVisibility
}

export const momentPost = record({
  id,
  uid: number,
  type: number,
  /** JSON: one picture, a list of them, or a video */
  content: maybe(longText),
  metadata: longText,
  text: longText,
  visibleType: maybe(number),
  lng: maybe(scalar),
  lat: maybe(scalar),
  address: maybe(name),
  addressName: maybe(name),
  /** Milliseconds */
  createTime: number,
  commentList: maybe(list(momentComment)),
})
export type MomentPost = Read<typeof momentPost>

/** Pages count from 0. */
export type MomentPage = ApiEnvelope<MomentPost[]> & { countPage: number, page: { countPage: number } }

/** `data` is the server's id of the entry, `timestamp` its time. */
export type Entered = ApiEnvelope<number> & { timestamp: number }

export type NewComment = Pick<MomentComment, 'momentId' | 'type' | 'content'> & Partial<Pick<MomentComment, 'uid' | 'parentId'>>
