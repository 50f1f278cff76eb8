import type { Infer, Schema } from '@/common/schema'
import { flag, id, list, longText, name, number, oneOf, readFields, record, text } from '@/common/schema'

export const MAX_DYNAMIC_PICTURES = 30

/** A short public post; moments are visible to friends only. */
export const dynamicPost = record({
  id,
  uid: number,
  /** "arr" is a post with only text. Feeds may contain an "advertisement" between the posts. */
  type: text as Schema<'arr' | 'image' | 'video' | 'advertisement'>,
  text: longText,
  /** Picture URLs; for videos, JSON of a `DynamicVideo` */
  content: list(longText),
  likeNum: number,
  isLike: flag,
  commentNum: number,
  /** How often the post was shared */
  transpondNum: number,
  collectNum: number,
  isCollect: flag,
  /** Whether the signed-in user follows the author */
  isFollow: flag,
  avatar: text,
  username: name,
  /** 0: not reviewed yet */
  state: number,
})
export type DynamicPost = Infer<typeof dynamicPost>

export interface DynamicVideo {
  video: string
  /** The preview picture */
  path: string
}

/** Parses the content of a video post; returns undefined if invalid. */
export function parseVideoContent(text: unknown): DynamicVideo | undefined {
  const { video, path = '' } = readFields(text, { video: 'text', path: 'text' }) ?? {}
  return video ? { video, path } : undefined
}

export interface DynamicListPage<T> {
  content: T[]
  totalElements: number
  currentPage: number
}
export const dynamicsPageSchema = <Of extends Schema>(of: Of) =>
  record({ content: list(of), totalElements: number, currentPage: number }) as Schema as Schema<DynamicListPage<Infer<Of>>>

const { likeNum, isLike, commentNum, transpondNum, collectNum, isCollect, isFollow } = dynamicPost.entries
export const dynamicCounts = record({ likeNum, isLike, commentNum, transpondNum, collectNum, isCollect, isFollow })
export type DynamicCounts = Infer<typeof dynamicCounts>

/** The audience of a post: everyone, friends, only the author, the chosen friends, or all friends except those */
export const POST_VISIBILITY = { everybody: 0, friends: 1, author: 2, chosen: 3, notChosen: 4 } as const

export interface NewDynamic {
  text: string
  content: string[]
  type: Exclude<DynamicPost['type'], 'advertisement'>
  visibleType: number
  userList: number[]
  lng: string
  lat: string
  address: string
  addressName: string
  cityName: string
}

/** The numbers of the user's mutual follows, followed users and followers */
export const relationCount = record({
  mutualFollowCount: number,
  followCount: number,
  fansCount: number,
})
export type RelationCount = Infer<typeof relationCount>

/** A user in a list of followers or followed users */
export const followRelation = record({
  userId: number,
  name,
  avatar: text,
  motto: text,
  /** 0: followed by the signed-in user; 1: mutual; 2: not followed */
  eachOther: oneOf([0, 1, 2], 2),
})
export type FollowRelation = Infer<typeof followRelation>
