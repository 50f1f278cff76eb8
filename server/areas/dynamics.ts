/*
 * Serves posts with their feeds, likes and favourites, and the follow relations between users.
 * Lists of posts are gathered by a route, ordered, and then passed through `pageOf`, which drops
 * what the requesting user may not see before it cuts out a page and converts it for the app.
 * Requests for a single post go through `getVisibleDynamic`, so the same visibility rule holds for
 * reading and for changing. New likes, favourites and follows also create a notice for the other
 * user.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Dynamic } from '../world/dynamics'
import type { DynamicCounts, DynamicListPage, DynamicPost, FollowRelation, NewDynamic, RelationCount } from '@/wire/dynamics'
import type { InteractionNotice } from '@/wire/interaction'
import { BLOCKED_BY_PEER } from '@/common/messageRefusals'
import { MAX_DYNAMIC_LENGTH, MAX_DYNAMIC_PICTURES, parseDynamicVideo } from '@/wire/dynamics'
import { INTERACTION, INTERACTION_PART } from '@/wire/interaction'
import { now } from '../clock'
import { isUrlShortEnough } from '../fields'
import { removeFilesOfDeletedPosts } from '../files/postFiles'
import { avatarUrl, originOf } from '../files/urls'
import { addInteractionNotice } from '../messaging/addInteractionNotice'
import { Refusal } from '../refusal'
import { removeCommentsOn, visibleCommentsAndRepliesOn } from '../world/dynamicComments'
import { dynamicCollects, dynamicLikes, dynamics as dynamicPosts, dynamicsOf, EVERYBODY, maySeeAnyDynamicsOf, maySeeDynamic, NOT_CHOSEN, REVIEWED } from '../world/dynamics'
import { findBlock, findFriend, friendsOf, hasBlockBetween, nameOf, users } from '../world/people'
import { fansOf, findUserFollow, followingOf, mutualFollowerIdsOf, userFollows } from '../world/userFollows'

const PAGE_SIZE = 20

/**
 * The counts aren't stored with the post, except that of forwards; they are computed for each
 * request. `commentNum` depends on the requesting user, because comments hidden by a block aren't
 * counted.
 */
function toDynamicPost({ id, uid, type, text, content, transpondNum, state }: Readonly<Dynamic>, request: SignedInRequest): DynamicPost {
  const { actor } = request
  // The pattern for `content` matches `/file/` at the start of an entry or right after a double
  // quote, so it completes plain paths as well as paths inside JSON text. An entry that already
  // has a server address stays as it is.
  return {
    id,
    uid,
    type,
    text,
    // The files of sample posts are stored as paths; the app needs them with the server's address.
    content: content.map(one => one.replace(/(^|")(?=\/file\/)/g, `$1${originOf(request)}`)),
    transpondNum,
    state,
    likeNum: dynamicLikes.on(id).length,
    isLike: !!dynamicLikes.find(actor.id, id),
    commentNum: visibleCommentsAndRepliesOn(id, actor.id).length,
    collectNum: dynamicCollects.on(id).length,
    isCollect: !!dynamicCollects.find(actor.id, id),
    isFollow: !!findUserFollow(actor.id, uid),
    avatar: avatarUrl(request, uid),
    username: nameOf(uid),
  }
}

/**
 * Filters before counting and slicing. Otherwise hidden posts would leave gaps in pages and show
 * in the total. The order of `all` is kept, so callers have to sort first.
 */
function pageOf(all: Readonly<Dynamic>[], request: SignedInRequest): DynamicListPage<DynamicPost> {
  const seen = all.filter(dynamic => maySeeDynamic(dynamic, request.actor.id))
  const currentPage = request.fields.number('currentPage', 1)
  return { currentPage, totalElements: seen.length, content: seen.slice((currentPage - 1) * PAGE_SIZE, currentPage * PAGE_SIZE).map(dynamic => toDynamicPost(dynamic, request)) }
}

/**
 * Sorts a copy, so the given array keeps its order. Posts with the same time are ordered by id,
 * which keeps pages stable.
 */
const newestFirst = (all: Readonly<Dynamic>[]) => [...all].sort((one, other) => other.createTime - one.createTime || other.id - one.id)

/** Returns one page of a feed, latest posts first. In this response, `currentPage` is the page to request next. */
function feedPage(all: Readonly<Dynamic>[], request: SignedInRequest): DynamicListPage<DynamicPost> {
  // A request for page 1 thus answers with `currentPage` 2.
  const { currentPage, ...page } = pageOf(newestFirst(all), request)
  return { ...page, currentPage: currentPage + 1 }
}

const AD_POSITION = 7
const ADVERTISEMENT: DynamicPost = {
  id: 0,
  uid: 0,
  type: 'advertisement',
  text: '',
  content: [],
  likeNum: 0,
  isLike: false,
  commentNum: 0,
  transpondNum: 0,
  collectNum: 0,
  isCollect: false,
  isFollow: false,
  avatar: '',
  username: '',
  state: REVIEWED,
}

/** Inserts an advertisement after the seventh post of the first page, if the page has more than seven. */
function insertAdvertisement(page: DynamicListPage<DynamicPost>): DynamicListPage<DynamicPost> {
  const { content } = page
  // `feedPage` has already raised the number, so 2 stands for the first page.
  const isFirst = page.currentPage === 2
  // With 8 posts, the advertisement gets index 7 and the eighth post moves to index 8. It comes on
  // top of the page and isn't in the total, so the posts of later pages don't shift.
  return isFirst && content.length > AD_POSITION ? { ...page, content: content.toSpliced(AD_POSITION, 0, ADVERTISEMENT) } : page
}

/**
 * Gives the same refusal for a missing post and a hidden one, so that the answer doesn't tell them
 * apart.
 */
function getVisibleDynamic({ fields, actor }: Pick<SignedInRequest, 'fields' | 'actor'>): Readonly<Dynamic> {
  const dynamic = dynamicPosts.get(fields.number('momentId'))
  if (!dynamic || !maySeeDynamic(dynamic, actor.id))
    throw new Refusal('该动态已删除或不可见')
  return dynamic
}

/**
 * Creates an endpoint that adds the user's like to a post, or removes an existing one, and returns the number of likes.
 * Also used for the user's favourites.
 */
function createMarkToggle({ all, on, find }: typeof dynamicLikes, type: InteractionNotice['type'], childType: number) {
  return (request: SignedInRequest): number => {
    const { id, uid } = getVisibleDynamic(request)
    const mark = find(request.actor.id, id)
    if (mark) {
      all.remove(mark.id)
    }
    else {
      all.add({ uid: request.actor.id, dynamicId: id })
      // Created just when the mark is added; taking it back leaves notices alone.
      addInteractionNotice({ uid, from: request.actor.id, type, childType, dynamicId: id })
    }
    return on(id).length
  }
}

function publishDynamic(request: SignedInRequest): void {
  const { fields, actor } = request
  const [text, type, content] = [fields.text('text', ''), fields.text('type') as NewDynamic['type'], fields.list<string>('content', [])]
  // A text post needs text and no files, a video post exactly one entry that can be parsed, and a
  // picture post at least one entry. Any other type counts as incomplete, which makes up for the
  // unchecked cast above.
  const isComplete = type === 'arr' ? text.trim() !== '' && !content.length : type === 'video' ? content.length === 1 && !!parseDynamicVideo(content[0]) : type === 'image' && content.length > 0
  if (!isComplete || !content.every(isUrlShortEnough))
    throw new Refusal('内容不能为空')
  if (text.length > MAX_DYNAMIC_LENGTH || content.length > MAX_DYNAMIC_PICTURES)
    throw new Refusal('内容过长')
  const visibleType = fields.number('visibleType', EVERYBODY)
  // Written as a negated range so that NaN is refused too, as both comparisons are false for it.
  if (!(visibleType >= EVERYBODY && visibleType <= NOT_CHOSEN))
    throw new Refusal('参数有误：visibleType', 400)
  request.created = dynamicPosts.add({
    uid: actor.id,
    text,
    type,
    content,
    visibleType,
    userList: fields.has('userList') ? fields.ids('userList') : [],
    state: REVIEWED,
    transpondNum: 0,
    cityName: fields.text('cityName', ''),
    createTime: now(),
  }).id
}

function followRelationPage(uids: number[], request: SignedInRequest): DynamicListPage<FollowRelation> {
  const { actor, fields } = request
  // A block in either direction gives an empty page instead of a refusal.
  if (fields.has('uid') && hasBlockBetween(fields.number('uid'), actor.id))
    return { currentPage: 1, totalElements: 0, content: [] }
  const keyword = fields.text('name', '').trim().toLowerCase()
  // Searches the user's name and the alias that the requesting user has given them as a friend. An
  // empty keyword matches everybody, because every string includes the empty one.
  const named = uids.filter(uid => [nameOf(uid), findFriend(actor.id, uid)?.alias ?? ''].some(name => name.toLowerCase().includes(keyword)))
  const currentPage = fields.number('currentPage', 1)
  // Keeps the size between 1 and 200: 0 becomes 1, and 1000 becomes 200.
  const size = Math.min(200, Math.max(1, fields.number('size', PAGE_SIZE)))
  // `eachOther` describes the requesting user's relation to each listed user, even in somebody
  // else's list: 2 if they don't follow them, 1 if both follow, 0 if just the requesting user
  // does.
  const content = named.slice((currentPage - 1) * size, currentPage * size).map((userId): FollowRelation => ({
    userId,
    name: nameOf(userId),
    avatar: avatarUrl(request, userId),
    motto: users.get(userId)?.motto ?? '',
    eachOther: !findUserFollow(actor.id, userId) ? 2 : findUserFollow(userId, actor.id) ? 1 : 0,
  }))
  return { currentPage, totalElements: named.length, content }
}

const postedBy = (uid: number) => newestFirst(dynamicsOf(uid))

/**
 * Returns the posts that a user has liked or saved, latest first; none if the requesting user may not see that user's
 * posts.
 */
function dynamicsMarkedBy({ by }: typeof dynamicLikes, { fields, actor }: SignedInRequest): Readonly<Dynamic>[] {
  const uid = fields.number('fid')
  // Sorting by the id of the mark puts the latest like first, however old the post is. Marks whose
  // post no longer exists are dropped by the empty array. The caller still has to check each
  // post's own visibility, which `pageOf` does.
  return maySeeAnyDynamicsOf(uid, actor.id) ? by(uid).sort((one, other) => other.id - one.id).flatMap(({ dynamicId }) => dynamicPosts.get(dynamicId) ?? []) : []
}

function followUser({ actor, fields }: SignedInRequest): void {
  const followUid = fields.number('followUid')
  if (!users.get(followUid) || followUid === actor.id)
    throw new Refusal('用户不存在')
  // Checks just for a block set by the user to be followed.
  if (findBlock(followUid, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  // A repeated request succeeds without a second record or notice.
  if (findUserFollow(actor.id, followUid))
    return
  userFollows.add({ uid: actor.id, followUid, createtime: now() })
  addInteractionNotice({ uid: followUid, from: actor.id, type: INTERACTION.follow, childType: 0 })
}

export function dynamicAndFollowRoutes(route: Routes) {
  // The lists of one user's own, liked or saved posts return the requested page number, unlike the
  // feeds below, which return the next one.
  route.get('/momentNew/meList', (request): DynamicListPage<DynamicPost> => pageOf(postedBy(request.actor.id), request))
  route.get('/momentNew/otherUserList', (request): DynamicListPage<DynamicPost> => pageOf(postedBy(request.fields.number('fid')), request))
  route.get('/momentNew/giveLikeDynamic', (request): DynamicListPage<DynamicPost> => pageOf(dynamicsMarkedBy(dynamicLikes, request), request))
  route.get('/momentNew/collectDynamic', (request): DynamicListPage<DynamicPost> => pageOf(dynamicsMarkedBy(dynamicCollects, request), request))

  route.get('/momentNew/recommendList', (request): DynamicListPage<DynamicPost> => insertAdvertisement(feedPage(dynamicPosts.all(), request)))
  // Without the test for an empty city, a request that names none would match the posts that have
  // none.
  route.get('/momentNew/cityWideList', (request): DynamicListPage<DynamicPost> =>
    feedPage(dynamicPosts.all().filter(({ cityName }) => !!cityName && cityName === request.fields.text('cityName', '')), request))
  route.get('/momentNew/friendList', (request): DynamicListPage<DynamicPost> =>
    feedPage(friendsOf(request.actor.id).flatMap(({ fid }) => dynamicsOf(fid)), request))
  route.get('/momentNew/followList', (request): DynamicListPage<DynamicPost> =>
    feedPage(followingOf(request.actor.id).flatMap(({ followUid }) => dynamicsOf(followUid)), request))

  route.get('/momentNew/dynamicDetails', (request): DynamicPost => toDynamicPost(getVisibleDynamic(request), request))
  // Sends the whole post; the narrower return type doesn't remove fields at run time.
  route.get('/momentNew/dynamicOperateSeveral', (request): DynamicCounts => toDynamicPost(getVisibleDynamic(request), request))
  route.get('/momentNewLike/giveLike', createMarkToggle(dynamicLikes, INTERACTION.like, INTERACTION_PART.post))
  route.get('/momentNewCollect/collect', createMarkToggle(dynamicCollects, INTERACTION.collect, 0))
  // Keeps no record of who forwarded the post, so each request raises the number by one, even for
  // the same user.
  route.get('/momentTranspond/transpond', (request): number => {
    const { id, transpondNum } = getVisibleDynamic(request)
    return dynamicPosts.change(id, { transpondNum: transpondNum + 1 }).transpondNum
  })
  route.get('/momentNew/delMomentNew', (request) => {
    const post = getVisibleDynamic(request)
    if (post.uid !== request.actor.id)
      throw new Refusal('只能删除自己的动态')
    // Comments are found by the post's id, and the files from the `post` fetched above, which is
    // still at hand after the post has left the store.
    removeCommentsOn(post.id)
    dynamicPosts.remove(post.id)
    removeFilesOfDeletedPosts(post.uid, [post])
  })
  route.once.post('/momentNew/publishDynamic', publishDynamic, dynamicPosts)

  route.get('/userAnchorRelation/followList', (request): DynamicListPage<FollowRelation> =>
    followRelationPage(followingOf(request.fields.number('uid')).map(({ followUid }) => followUid), request))
  route.get('/userAnchorRelation/fansList', (request): DynamicListPage<FollowRelation> =>
    followRelationPage(fansOf(request.fields.number('uid')).map(({ uid }) => uid), request))
  // Takes no user from the request: mutual follows are listed for the requesting user, while the
  // two lists above are for the given `uid`.
  route.get('/userAnchorRelation/mutualFollowList', (request): DynamicListPage<FollowRelation> =>
    followRelationPage(mutualFollowerIdsOf(request.actor.id), request))
  route.post('/userAnchorRelation/addUserAnchor', followUser)
  route.post('/userAnchorRelation/delUserAnchor', ({ actor, fields }) => {
    // Unfollowing somebody who isn't followed does nothing and is no error.
    const relation = findUserFollow(actor.id, fields.number('followUid'))
    if (relation)
      userFollows.remove(relation.id)
  })
  route.get('/userAnchorRelation/relationCount', ({ actor }): RelationCount => ({
    mutualFollowCount: mutualFollowerIdsOf(actor.id).length,
    followCount: followingOf(actor.id).length,
    fansCount: fansOf(actor.id).length,
  }))
}
