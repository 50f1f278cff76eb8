import type { Read, Reader } from '@/common/read'
import { flag, id, list, longText, name, number, oneOf, readFields, record, text } from '@/common/read'

/** A short post that anybody may come across; moments are for friends. */
export const dynamicPost = record({
  id,
  uid: number,
  /** "arr" is text alone; an "advertisement" stands among the posts of a feed. */
  type: text as Reader<'arr' | 'image' | 'video' | 'advertisement'>,
  text: longText,
  /** The addresses of its pictures; of a video the JSON text of a `DynamicVideo` */
  content: list(longText),
  likeNum: number,
  isLike: flag,
  commentNum: number,
  /** How often it was handed on */
  transpondNum: number,
  collectNum: number,
  isCollect: flag,
  /** The signed-in user follows its author. */
  isFollow: flag,
  avatar: text,
  username: name,
  /** 0: it is still being reviewed. */
  state: number,
})
export type DynamicPost = Read<typeof dynamicPost>

export interface DynamicVideo {
  video: string
  /** The picture before it plays */
  path: string
}

/** What a video post holds; others may have written anything there. */
export function readVideo(text: unknown): DynamicVideo | undefined {
  const { video, path = '' } = readFields(text, { video: 'text', path: 'text' }) ?? {}
  return video ? { video, path } : undefined
}

export interface DynamicListPage<T> {
  content: T[]
  totalElements: number
  currentPage: number
}
export const pageOf = <Of extends Reader>(of: Of) =>
  record({ content: list(of), totalElements: number, currentPage: number }) as Reader as Reader<DynamicListPage<Read<Of>>>

const { likeNum, isLike, commentNum, transpondNum, collectNum, isCollect, isFollow } = dynamicPost.entries
export const dynamicCounts = record({ likeNum, isLike, commentNum, transpondNum, collectNum, isCollect, isFollow })
export type DynamicCounts = Read<typeof dynamicCounts>

/** Who sees a post: anybody, friends, its author, the chosen friends, or all friends but those */
export const VISIBLE = { everybody: 0, friends: 1, author: 2, chosen: 3, notChosen: 4 } as const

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

/** How many follow the signed-in user, and the other way */
export const relationCount = record({
  mutualFollowCount: number,
  followCount: number,
  fansCount: number,
})
export type RelationCount = Read<typeof relationCount>

/** Somebody in the lists of those who follow and are followed */
export const followRelation = record({
  userId: number,
  name,
  avatar: text,
  motto: text,
  /** 0 the signed-in user follows this one, 1 both do, 2 the user doesn't */
  eachOther: oneOf([0, 1, 2], 2),
})
export type FollowRelation = Read<typeof followRelation>
