import type { Infer, Schema } from '@/common/schema'
import { flag, id, list, longText, name, number, oneOfOrDefault, pickFieldsFromJson, record, text } from '@/common/schema'

export const MAX_DYNAMIC_PICTURES = 30
export const MAX_DYNAMIC_LENGTH = 210

/**
 * A dynamic: a short post that everybody can see, unless its author limits the audience. Only friends can see moments.
 */
export const dynamicPost = record({
  id,
  uid: number,
  /** What the post contains: "arr" is only text, and "advertisement" stands for an ad between the posts of a feed. */
  type: text as Schema<'arr' | 'image' | 'video' | 'advertisement'>,
  text: longText,
  /** URLs of the post's pictures; for a video, a single JSON text with a `DynamicVideo` */
  content: list(longText),
  likeNum: number,
  isLike: flag,
  commentNum: number,
  /** How often the post was forwarded to chats */
  transpondNum: number,
  collectNum: number,
  isCollect: flag,
  /** Whether the signed-in user follows the post's author */
  isFollow: flag,
  avatar: text,
  username: name,
  /** 0: the post still waits for review. */
  state: number,
})
export type DynamicPost = Infer<typeof dynamicPost>

export interface DynamicVideo {
  video: string
  /** URL of the video's preview picture */
  path: string
}

/**
 * Reads the URLs of the video and its preview picture from a video post's content; returns undefined without a video.
 */
export function parseDynamicVideo(text: unknown): DynamicVideo | undefined {
  const { video, path = '' } = pickFieldsFromJson(text, { video: 'text', path: 'text' }) ?? {}
  return video ? { video, path } : undefined
}

export interface DynamicListPage<T> {
  content: T[]
  totalElements: number
  currentPage: number
}
export const createDynamicsPageSchema = <Of extends Schema>(of: Of) =>
  record({ content: list(of), totalElements: number, currentPage: number }) as Schema as Schema<DynamicListPage<Infer<Of>>>

const { likeNum, isLike, commentNum, transpondNum, collectNum, isCollect, isFollow } = dynamicPost.entries
export const dynamicCounts = record({ likeNum, isLike, commentNum, transpondNum, collectNum, isCollect, isFollow })
export type DynamicCounts = Infer<typeof dynamicCounts>

/**
 * Who can see a dynamic: everyone, friends, only the author, the chosen friends, or all friends except the chosen ones
 */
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

/** How many users the signed-in user follows mutually, follows in total, and is followed by */
export const relationCount = record({
  mutualFollowCount: number,
  followCount: number,
  fansCount: number,
})
export type RelationCount = Infer<typeof relationCount>

/** A user in a list of followers or of followed users */
export const followRelation = record({
  userId: number,
  name,
  avatar: text,
  motto: text,
  /**
   * 0: the signed-in user follows this user, 1: both follow each other, 2: the signed-in user doesn't follow this user.
   */
  eachOther: oneOfOrDefault([0, 1, 2], 2),
})
export type FollowRelation = Infer<typeof followRelation>
