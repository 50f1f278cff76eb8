import type { Id } from '@/common/ids'
import type { CountedPage } from '@/frame/pager'
import { readFields } from '@/common/foreign'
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

/** What a video post holds; others may have written anything there. */
export function readVideo(text: unknown): DynamicVideo | undefined {
  const { video, path = '' } = readFields(text, { video: 'text', path: 'text' }) ?? {}
  return video ? { video, path } : undefined
}

export interface DynamicListPage<T> extends Partial<CountedPage<T>> {
  currentPage: number
}

export async function listed<T>(url: string, params: Record<string, unknown>): Promise<CountedPage<T>> {
  const { data } = await ajax<DynamicListPage<T>>({ url, params, needToken: true })
  return { content: data.content ?? [], totalElements: data.totalElements ?? 0 }
}

const KINDS = ['arr', 'image', 'video']
/** A server may leave out a list that is empty, and mix in what only its advertising service could draw. */
const readPosts = (posts: DynamicPost[] = []): DynamicPost[] =>
  posts.filter(({ type }) => KINDS.includes(type)).map(post => ({ ...post, text: post.text ?? '', content: post.content ?? [] }))

async function listedPosts(url: string, params: Record<string, unknown>): Promise<CountedPage<DynamicPost>> {
  const page = await listed<DynamicPost>(url, params)
  return { ...page, content: readPosts(page.content) }
}

/** One of the four feeds, from its next page on. Each reply says what to send with the next request. */
export interface FeedPlace {
  currentPage: number
  total: number
}

export interface FeedPage extends FeedPlace {
  posts: DynamicPost[]
  /** Nothing follows it. */
  last: boolean
}

/** A feed goes on behind a page that was full. */
const FULL_PAGE = 20

const feed = (url: string) => async ({ currentPage, total }: FeedPlace, params: Record<string, unknown> = {}): Promise<FeedPage> => {
  const { data } = await ajax<DynamicListPage<DynamicPost>>({ url, params: { ...params, currentPage, total }, needToken: true })
  const { content = [], totalElements = 0 } = data
  return { posts: readPosts(content), last: content.length < FULL_PAGE, currentPage: data.currentPage, total: totalElements }
}

export const momentNewRecommendList = feed('/momentNew/recommendList')
const cityWideList = feed('/momentNew/cityWideList')
export const momentNewCityWideList = (cityName: string, place: FeedPlace) => cityWideList(place, { cityName })
export const momentNewFriendList = feed('/momentNew/friendList')
export const momentNewFollowList = feed('/momentNew/followList')

const ofPost = <T>(url: string) => async (momentId: Id): Promise<T> => (await ajax<T>({ url, params: { momentId }, needToken: true })).data
const details = ofPost<DynamicPost>('/momentNew/dynamicDetails')
export const momentNewDynamicDetails = async (momentId: Id): Promise<DynamicPost[]> => readPosts([await details(momentId)])

export type DynamicCounts = Pick<DynamicPost, 'likeNum' | 'isLike' | 'commentNum' | 'transpondNum' | 'collectNum' | 'isCollect' | 'isFollow'>

/** How a post fares now; nobody waits for it. */
export const dynamicOperateSeveral = async (momentId: Id): Promise<DynamicCounts> =>
  (await ajax<DynamicCounts>({ url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet: true })).data

/** Each turns the user's mark, and answers how many there are now. */
export const momentNewLikeGiveLike = ofPost<number>('/momentNewLike/giveLike')
export const momentNewCollectCollect = ofPost<number>('/momentNewCollect/collect')
/** Counts that the post was handed on. */
export const transpond = ofPost<number>('/momentTranspond/transpond')
export const momentNewDelMomentNew = (momentId: Id) => ajax({ url: '/momentNew/delMomentNew', params: { momentId }, needToken: true })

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

export const publishDynamic = (dynamic: NewDynamic) => ajax({ url: '/momentNew/publishDynamic', method: 'POST', data: dynamic, isJson: true, needToken: true })

/** Pages count from 1. */
export const momentNewMeList = (currentPage: number) => listedPosts('/momentNew/meList', { currentPage })
export const momentNewOtherUserList = (fid: Id, currentPage: number) => listedPosts('/momentNew/otherUserList', { fid, currentPage })
/** What that user likes, and what that user collected */
export const giveLikeDynamic = (fid: Id, currentPage: number) => listedPosts('/momentNew/giveLikeDynamic', { fid, currentPage })
export const collectDynamic = (fid: Id, currentPage: number) => listedPosts('/momentNew/collectDynamic', { fid, currentPage })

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

/** Somebody in the lists of those who follow and are followed */
export interface FollowRelation {
  userId: number
  name: string
  avatar: string
  motto: string
  /** 0 the signed-in user follows this one, 1 both do, 2 the user doesn't */
  eachOther: 0 | 1 | 2
}

export interface FollowQuery {
  uid: Id
  /** Only those whose name or remark holds it */
  name: string
  currentPage: number
}

const follows = (url: string) => ({ uid, name, currentPage }: FollowQuery) => listed<FollowRelation>(url, { name, uid, currentPage })
export const userAnchorRelationMutualFollowList = follows('/userAnchorRelation/mutualFollowList')
export const userAnchorRelationFollowList = follows('/userAnchorRelation/followList')
export const userAnchorRelationFansList = follows('/userAnchorRelation/fansList')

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
