import { readFields } from '@/common/foreign'

/** A short post that anybody may come across; moments are for friends. */
export interface DynamicPost {
  id: number
  uid: number
  /** "arr" is text alone. */
  type: 'arr' | 'image' | 'video'
  text: string
  /** The addresses of its pictures; of a video the JSON text of a `DynamicVideo` */
  content: string[]
  likeNum: number
  isLike: boolean
  commentNum: number
  /** How often it was handed on */
  transpondNum: number
  collectNum: number
  isCollect: boolean
  /** The signed-in user follows its author. */
  isFollow: boolean
  avatar: string
  username: string
  /** 0: it is still being reviewed. */
  state: number
}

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
  content?: T[]
  totalElements?: number
  currentPage: number
}

export type DynamicCounts = Pick<DynamicPost, 'likeNum' | 'isLike' | 'commentNum' | 'transpondNum' | 'collectNum' | 'isCollect' | 'isFollow'>

/** Who sees a post: anybody, friends, its author, the chosen friends, or all friends but those */
export const VISIBLE = { everybody: 0, friends: 1, author: 2, chosen: 3, notChosen: 4 } as const

export interface NewDynamic {
  text: string
  content: string[]
  type: DynamicPost['type']
  visibleType: number
  userList: number[]
  lng: string
  lat: string
  address: string
  addressName: string
  cityName: string
}

/** How many follow the signed-in user, and the other way */
export interface RelationCount {
  mutualFollowCount: number
  followCount: number
  fansCount: number
}

/** Somebody in the lists of those who follow and are followed */
export interface FollowRelation {
  userId: number
  name: string
  avatar: string
  motto: string
  /** 0 the signed-in user follows this one, 1 both do, 2 the user doesn't */
  eachOther: 0 | 1 | 2
}
