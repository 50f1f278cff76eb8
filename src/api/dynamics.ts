import type { Id } from '@/common/ids'
import type { CountedPage } from '@/frame/pager'
import type { DynamicCounts, DynamicListPage, DynamicPost, FollowRelation, NewDynamic, RelationCount } from '@/wire/dynamics'
import { ajax, isMissing } from './client'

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

const ofPost = <T>(url: string, once = false) => async (momentId: Id): Promise<T> => (await ajax<T>({ url, params: { momentId }, needToken: true, once })).data
const details = ofPost<DynamicPost>('/momentNew/dynamicDetails')
export const momentNewDynamicDetails = async (momentId: Id): Promise<DynamicPost[]> => readPosts([await details(momentId)])

/** How a post fares now; nobody waits for it. */
export const dynamicOperateSeveral = async (momentId: Id): Promise<DynamicCounts> =>
  (await ajax<DynamicCounts>({ url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet: true })).data

/** Each turns the user's mark, and answers how many there are now. */
export const momentNewLikeGiveLike = ofPost<number>('/momentNewLike/giveLike', true)
export const momentNewCollectCollect = ofPost<number>('/momentNewCollect/collect', true)
/** Counts that the post was handed on. */
export const transpond = ofPost<number>('/momentTranspond/transpond', true)
export const momentNewDelMomentNew = (momentId: Id) => ajax({
  url: '/momentNew/delMomentNew',
  params: { momentId },
  needToken: true,
  once: true,
  isGone: () => isMissing(ajax({ url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet: true })),
})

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

export const userAnchorRelationRelationCount = () => ajax<RelationCount>({ url: '/userAnchorRelation/relationCount', needToken: true, quiet: true })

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
