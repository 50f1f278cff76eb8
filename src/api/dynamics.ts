import type { Id } from '@/common/ids'
import type { Infer, Schema } from '@/common/schema'
import type { CountedPage } from '@/frame/pager'
import type { DynamicCounts, DynamicPost, NewDynamic } from '@/wire/dynamics'
import { requiredNumber } from '@/common/schema'
import { useUser } from '@/store/user'
import { createDynamicsPageSchema, dynamicCounts, dynamicPost, followRelation, relationCount } from '@/wire/dynamics'
import { ajax, checkRecordMissing } from './client'
import { toggleWithSafeRetry } from './toggleWithSafeRetry'
import { forgetAttemptsAfterDeletion, matchesSentText, MAYBE_DONE_QUESTION } from './writes/pendingWrites'

/** Fetches a page of any list with a total count: of posts, but also of comments, followers or notices. */
export const fetchCountedPage = async <Of extends Schema>(url: string, itemSchema: Of, params: Record<string, unknown>): Promise<CountedPage<Infer<Of>>> =>
  (await ajax({ url, params, reads: createDynamicsPageSchema(itemSchema), needToken: true })).data

const SUPPORTED_TYPES = ['arr', 'image', 'video']
/** Leaves out posts of unknown kinds and, for paying members, advertisements. */
const filterPosts = (posts: DynamicPost[] = []): DynamicPost[] =>
  posts.filter(({ type }) => SUPPORTED_TYPES.includes(type) || (type === 'advertisement' && !useUser().user?.isVip))

async function fetchPostPage(url: string, params: Record<string, unknown>): Promise<CountedPage<DynamicPost>> {
  const page = await fetchCountedPage(url, dynamicPost, params)
  return { ...page, content: filterPosts(page.content) }
}

/** Where the next page of a feed starts; each response contains the values for the next request. */
export interface FeedCursor {
  currentPage: number
  total: number
}

export interface FeedPage extends FeedCursor {
  posts: DynamicPost[]
  /** Whether this is the last page */
  last: boolean
}

const PAGE_SIZE = 20
/**
 * A first page that isn't full is also the last one. Later pages may lack posts that the user can't see, so only an
 * empty page ends the feed there.
 */
const isLastPage = (currentPage: number, count: number) => currentPage === 1 ? count < PAGE_SIZE : !count

const createFeed = (url: string) => async ({ currentPage, total }: FeedCursor, params: Record<string, unknown> = {}): Promise<FeedPage> => {
  const { data } = await ajax({ url, params: { ...params, currentPage, total }, reads: createDynamicsPageSchema(dynamicPost), needToken: true })
  const { content, totalElements } = data
  return { posts: filterPosts(content), last: isLastPage(currentPage, content.length), currentPage: data.currentPage, total: totalElements }
}

export const momentNewRecommendList = createFeed('/momentNew/recommendList')
const cityWideList = createFeed('/momentNew/cityWideList')
export const momentNewCityWideList = (cityName: string, place: FeedCursor) => cityWideList(place, { cityName })
export const momentNewFriendList = createFeed('/momentNew/friendList')
export const momentNewFollowList = createFeed('/momentNew/followList')

const createPostRequest = <Of extends Schema>(url: string, reads: Of) => async (momentId: Id): Promise<Infer<Of>> => (await ajax({ url, params: { momentId }, reads, needToken: true })).data
const fetchPostDetails = createPostRequest('/momentNew/dynamicDetails', dynamicPost)
export const momentNewDynamicDetails = async (momentId: Id): Promise<DynamicPost[]> => filterPosts([await fetchPostDetails(momentId)])

/** Fetches the current numbers of likes, comments and so on of a post. */
export const dynamicOperateSeveral = async (momentId: Id, quiet = true): Promise<DynamicCounts> =>
  (await ajax({ reads: dynamicCounts, url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet })).data

const createToggle = (url: string, name: 'isLike' | 'isCollect', countField: 'likeNum' | 'collectNum') => (momentId: Id, isOn: boolean) =>
  toggleWithSafeRetry<Partial<DynamicCounts>>(`${name} ${momentId}`, {
    toggle: async () => ({ [countField]: (await ajax({ url, params: { momentId }, reads: requiredNumber, needToken: true, callerRetries: true })).data, [name]: isOn }),
    fetchState: () => dynamicOperateSeveral(momentId, false),
    isReached: state => state[name] === isOn,
  })
/**
 * Likes or unlikes a post. Returns whether it is liked now, and its number of likes. `momentNewCollectCollect` does the
 * same for favourites.
 */
export const momentNewLikeGiveLike = createToggle('/momentNewLike/giveLike', 'isLike', 'likeNum')
export const momentNewCollectCollect = createToggle('/momentNewCollect/collect', 'isCollect', 'collectNum')
/** Reports that the user has shared a post, and returns how often it was shared. */
export const transpond = createPostRequest('/momentTranspond/transpond', requiredNumber)
export const momentNewDelMomentNew = (momentId: Id) => forgetAttemptsAfterDeletion('post', ajax({
  url: '/momentNew/delMomentNew',
  params: { momentId },
  needToken: true,
  isDone: () => checkRecordMissing(ajax({ url: '/momentNew/dynamicOperateSeveral', params: { momentId }, needToken: true, quiet: true })),
}))

/** The user's own posts; `currentPage` starts at 1. */
export const momentNewMeList = (currentPage: number) => fetchPostPage('/momentNew/meList', { currentPage })
export const publishDynamic = (dynamic: NewDynamic) => ajax({ url: '/momentNew/publishDynamic', method: 'POST', data: dynamic, isJson: true, needToken: true, makes: {
  what: 'post',
  mark: dynamic.text,
  /**
   * The server lists posts without times, so the newest one may be an older post with the same text. Therefore, the
   * user is asked whether to publish again, even on a retry.
   */
  async findExisting(earlier) {
    const newest = (await momentNewMeList(1)).content?.at(0)
    return newest && matchesSentText(newest.text, earlier) ? { question: earlier.isRetry ? MAYBE_DONE_QUESTION : undefined } : undefined
  },
} })

/** Fetches another user's posts; `currentPage` starts at 1. */
export const momentNewOtherUserList = (fid: Id, currentPage: number) => fetchPostPage('/momentNew/otherUserList', { fid, currentPage })
/** Fetches the posts that a user has liked. `collectDynamic` fetches the user's favourites. */
export const giveLikeDynamic = (fid: Id, currentPage: number) => fetchPostPage('/momentNew/giveLikeDynamic', { fid, currentPage })
export const collectDynamic = (fid: Id, currentPage: number) => fetchPostPage('/momentNew/collectDynamic', { fid, currentPage })

const createFollowRequest = (url: string) => (followUid: Id) => ajax({ url, method: 'POST', data: { followUid }, isJson: true, needToken: true })
export const userAnchorRelationAddUserAnchor = createFollowRequest('/userAnchorRelation/addUserAnchor')
export const userAnchorRelationDelUserAnchor = createFollowRequest('/userAnchorRelation/delUserAnchor')

export const userAnchorRelationRelationCount = () => ajax({ reads: relationCount, url: '/userAnchorRelation/relationCount', needToken: true, quiet: true })

export interface FollowQuery {
  uid: Id
  /** Only users whose name or remark contains this text */
  name: string
  currentPage: number
  size?: number
}

const createFollowList = (url: string) => ({ uid, name, currentPage, size }: FollowQuery) => fetchCountedPage(url, followRelation, { name, uid, currentPage, size })
export const userAnchorRelationMutualFollowList = createFollowList('/userAnchorRelation/mutualFollowList')
export const userAnchorRelationFollowList = createFollowList('/userAnchorRelation/followList')
export const userAnchorRelationFansList = createFollowList('/userAnchorRelation/fansList')
