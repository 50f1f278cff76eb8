import type { Id } from '@/common/ids'
import type { CountedPage } from '@/frame/pager'
import { ajax } from './client'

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

export interface DynamicListPage<T> extends Partial<CountedPage<T>> {
  currentPage: number
}

async function listed<T>(url: string, params: Record<string, unknown>): Promise<CountedPage<T>> {
  const { data } = await ajax<DynamicListPage<T>>({ url, params, needToken: true })
  return { content: data.content ?? [], totalElements: data.totalElements ?? 0 }
}

/** Pages count from 1. */
export const momentNewMeList = (currentPage: number) => listed<DynamicPost>('/momentNew/meList', { currentPage })
export const momentNewOtherUserList = (fid: Id, currentPage: number) => listed<DynamicPost>('/momentNew/otherUserList', { fid, currentPage })
/** What that user likes, and what that user collected */
export const giveLikeDynamic = (fid: Id, currentPage: number) => listed<DynamicPost>('/momentNew/giveLikeDynamic', { fid, currentPage })
export const collectDynamic = (fid: Id, currentPage: number) => listed<DynamicPost>('/momentNew/collectDynamic', { fid, currentPage })

const follow = (url: string) => (followUid: Id) => ajax({ url, method: 'POST', data: { followUid }, isJson: true, needToken: true })
export const userAnchorRelationAddUserAnchor = follow('/userAnchorRelation/addUserAnchor')
export const userAnchorRelationDelUserAnchor = follow('/userAnchorRelation/delUserAnchor')

/** How many follow the signed-in user, and the other way */
export interface RelationCount {
  mutualFollowCount: number
  followCount: number
  fansCount: number
}

export const userAnchorRelationRelationCount = () => ajax<RelationCount>({ url: '/userAnchorRelation/relationCount', needToken: true, quiet: true })

/** What an anchor has announced */
export interface ImRoomForeshow {
  id: number
  userId: number
  /** "2025-03-07 20:30:00", in China */
  openRoomTime: string
  /** The weekdays on which it comes again, "1,3,5" from Monday on; "0" for none */
  repeatTime: string
  expirationTime: string
  foreshowContent: string
}

/** The next one of this user, if there is any */
export const getRecentlyForeshow = (userId: Id) =>
  ajax<ImRoomForeshow>({ url: '/imRoomForeshow/getRecentlyForeshow', params: { userId }, needToken: true, quiet: true, mayBeEmpty: true })
