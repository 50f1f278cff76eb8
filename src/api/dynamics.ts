import type { Id } from '@/common/ids'
import type { Read, Reader } from '@/common/read'
import type { CountedPage } from '@/frame/pager'
import type { DynamicCounts, DynamicPost, NewDynamic } from '@/wire/dynamics'
import { count } from '@/common/read'
import { useUser } from '@/store/user'
import { dynamicCounts, dynamicPost, followRelation, pageOf, relationCount } from '@/wire/dynamics'
import { ajax, isMissing } from './client'
import { turnTo } from './turnTo'
import { clearPendingAfter, hasMark, MAYBE_DONE } from './writes/pendingWrites'

export const listed = async <Of extends Reader>(url: string, of: Of, params: Record<string, unknown>): Promise<CountedPage<Read<Of>>> =>
  (await ajax({ url, params, reads: pageOf(of), needToken: true })).data

const KINDS = ['arr', 'image', 'video']
/** Members see no advertisements. */
const readPosts = (posts: DynamicPost[] = []): DynamicPost[] =>
  posts.filter(({ type }) => KINDS.includes(type) || (type === 'advertisement' && !useUser().user?.isVip))

async function listedPosts(url: string, params: Record<string, unknown>): Promise<CountedPage<DynamicPost>> {
  const page = await listed(url, dynamicPost, params)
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

const FULL_PAGE = 20
/** A short first page is all there is. Later ones may lack posts that the user can't see: the feed goes on until one is empty. */
const isLast = (currentPage: number, count: number) => currentPage === 1 ? count < FULL_PAGE : !count

const feed = (url: string) => async ({ currentPage, total }: FeedPlace, params: Record<string, unknown> = {}): Promise<FeedPage> => {
  const { data } = await ajax({ url, params: { ...params, currentPage, total }, reads: pageOf(dynamicPost), needToken: true })
  const { content, totalElements } = data
  return { posts: readPosts(content), last: isLast(currentPage, content.length), currentPage: data.currentPage, total: totalElements }
}

export const momentNewRecommendList = feed('/momentNew/recommendList')
const cityWideList = feed('/momentNew/cityWideList')
export const momentNewCityWideList = (cityName: string, place: FeedPlace) => cityWideList(place, { cityName })
export const momentNewFriendList = feed('/momentNew/friendList')
export const momentNewFollowList = feed('/momentNew/followList')

const ofPost = <Of extends Reader>(url: string, reads: Of) => async (momentId: Id): Promise<Read<Of>> => (await ajax({ url, params: { momentId }, reads, needToken: true })).data
const details = ofPost('/momentNew/dynamicDetails', dynamicPost)
export const momentNewDynamicDetails = async (momentId: Id): Promise<DynamicPost[]> => readPosts([await details(momentId)])

/** How a post fares now; mostly nobody waits for it. */
export const dynamicOperateSeveral = async (momentId: Id, quiet = true): Promise<DynamicCounts> =>
  (await ajax({ reads: dynamicCounts, url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet })).data

const mark = (url: string, name: 'isLike' | 'isCollect', number: 'likeNum' | 'collectNum') => (momentId: Id, wanted: boolean) =>
  turnTo<Partial<DynamicCounts>>(`${name} ${momentId}`, {
    turn: async () => ({ [number]: (await ajax({ url, params: { momentId }, reads: count, needToken: true, patient: true })).data, [name]: wanted }),
    look: () => dynamicOperateSeveral(momentId, false),
    isWanted: state => state[name] === wanted,
  })
/** Each sets the user's mark or takes it away, and answers how the post fares then. */
export const momentNewLikeGiveLike = mark('/momentNewLike/giveLike', 'isLike', 'likeNum')
export const momentNewCollectCollect = mark('/momentNewCollect/collect', 'isCollect', 'collectNum')
/** Counts that the post was handed on. */
export const transpond = ofPost('/momentTranspond/transpond', count)
export const momentNewDelMomentNew = (momentId: Id) => clearPendingAfter('post', ajax({
  url: '/momentNew/delMomentNew',
  params: { momentId },
  needToken: true,
  isDone: () => isMissing(ajax({ url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet: true })),
}))

/** The user's own posts, `currentPage` from 1 */
export const momentNewMeList = (currentPage: number) => listedPosts('/momentNew/meList', { currentPage })
export const publishDynamic = (dynamic: NewDynamic) => ajax({ url: '/momentNew/publishDynamic', method: 'POST', data: dynamic, isJson: true, needToken: true, makes: {
  what: 'post',
  mark: dynamic.text,
  /** The list has no times: the newest post may be an older one with the same text. */
  async findExisting(earlier) {
    const newest = (await momentNewMeList(1)).content?.at(0)
    return newest && hasMark(newest.text, earlier) ? { question: earlier.isRetry ? MAYBE_DONE : undefined } : undefined
  },
} })

/** Pages count from 1. */
export const momentNewOtherUserList = (fid: Id, currentPage: number) => listedPosts('/momentNew/otherUserList', { fid, currentPage })
/** What that user likes, and what that user collected */
export const giveLikeDynamic = (fid: Id, currentPage: number) => listedPosts('/momentNew/giveLikeDynamic', { fid, currentPage })
export const collectDynamic = (fid: Id, currentPage: number) => listedPosts('/momentNew/collectDynamic', { fid, currentPage })

const follow = (url: string) => (followUid: Id) => ajax({ url, method: 'POST', data: { followUid }, isJson: true, needToken: true })
export const userAnchorRelationAddUserAnchor = follow('/userAnchorRelation/addUserAnchor')
export const userAnchorRelationDelUserAnchor = follow('/userAnchorRelation/delUserAnchor')

export const userAnchorRelationRelationCount = () => ajax({ reads: relationCount, url: '/userAnchorRelation/relationCount', needToken: true, quiet: true })

export interface FollowQuery {
  uid: Id
  /** Only those whose name or remark holds it */
  name: string
  currentPage: number
  size?: number
}

const follows = (url: string) => ({ uid, name, currentPage, size }: FollowQuery) => listed(url, followRelation, { name, uid, currentPage, size })
export const userAnchorRelationMutualFollowList = follows('/userAnchorRelation/mutualFollowList')
export const userAnchorRelationFollowList = follows('/userAnchorRelation/followList')
export const userAnchorRelationFansList = follows('/userAnchorRelation/fansList')
