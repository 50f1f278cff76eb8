import type { Call, Routes } from '../kernel'
import type { Dynamic } from '../world/dynamics'
import type { DynamicCounts, DynamicListPage, DynamicPost, FollowRelation, NewDynamic, RelationCount } from '@/wire/dynamics'
import type { InteractionNotice } from '@/wire/interaction'
import { BLOCKED_BY_PEER } from '@/common/refusals'
import { readVideo } from '@/wire/dynamics'
import { INTERACTION, INTERACTION_PART } from '@/wire/interaction'
import { now } from '../clock'
import { isAddress } from '../fields'
import { avatarOf, originOf } from '../files/addresses'
import { tellInteraction } from '../messaging/interactionNews'
import { Refusal } from '../refusal'
import { commentsOn, removeCommentsOn } from '../world/dynamicComments'
import { dynamicCollects, dynamicLikes, dynamics as dynamicPosts, dynamicsOf, EVERYBODY, findDynamic, maySeeDynamic, NOT_CHOSEN, REVIEWED, showsDynamics } from '../world/dynamics'
import { areApart, findBlock, findFriend, friendsOf, nameOf, users } from '../world/people'
import { fansOf, findRelation, followedBy, mutualOf, relations } from '../world/relations'

const PAGE = 20

/** A post as the actor sees it */
function shown({ id, uid, type, text, content, transpondNum, state }: Readonly<Dynamic>, call: Call): DynamicPost {
  const { actor } = call
  return {
    id,
    uid,
    type,
    text,
    // The first world's files don't know where it stands.
    content: content.map(one => one.replace(/(^|")(?=\/file\/)/g, `$1${originOf(call)}`)),
    transpondNum,
    state,
    likeNum: dynamicLikes.on(id).length,
    isLike: !!dynamicLikes.find(actor.id, id),
    commentNum: commentsOn(id, actor.id).length,
    collectNum: dynamicCollects.on(id).length,
    isCollect: !!dynamicCollects.find(actor.id, id),
    isFollow: !!findRelation(actor.id, uid),
    avatar: avatarOf(call, uid),
    username: nameOf(uid),
  }
}

function pageOf(all: Readonly<Dynamic>[], call: Call): DynamicListPage<DynamicPost> {
  const seen = all.filter(dynamic => maySeeDynamic(dynamic, call.actor.id))
  const currentPage = call.fields.number('currentPage', 1)
  return { currentPage, totalElements: seen.length, content: seen.slice((currentPage - 1) * PAGE, currentPage * PAGE).map(dynamic => shown(dynamic, call)) }
}

const newestFirst = (all: Readonly<Dynamic>[]) => [...all].sort((one, other) => other.createTime - one.createTime || other.id - one.id)

/** One of the four feeds. Its replies name the page to ask for next. */
function feedOf(all: Readonly<Dynamic>[], call: Call): DynamicListPage<DynamicPost> {
  const { currentPage, ...page } = pageOf(newestFirst(all), call)
  return { ...page, currentPage: currentPage + 1 }
}

const AD_PLACE = 7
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

/** One advertisement stands among the first posts, where there are enough. */
function withAdvertisement(page: DynamicListPage<DynamicPost>): DynamicListPage<DynamicPost> {
  const { content } = page
  const isFirst = page.currentPage === 2
  return isFirst && content.length > AD_PLACE ? { ...page, content: content.toSpliced(AD_PLACE, 0, ADVERTISEMENT) } : page
}

function found({ fields, actor }: Pick<Call, 'fields' | 'actor'>): Readonly<Dynamic> {
  const dynamic = findDynamic(fields.number('momentId'))
  if (!dynamic || !maySeeDynamic(dynamic, actor.id))
    throw new Refusal('该动态已删除或不可见')
  return dynamic
}

/** Turns the actor's mark on a post; its author reads of a new one. */
function turn({ all, on, find }: typeof dynamicLikes, type: InteractionNotice['type'], childType: number) {
  return (call: Call): number => {
    const { id, uid } = found(call)
    const mark = find(call.actor.id, id)
    if (mark) {
      all.remove(mark.id)
    }
    else {
      all.add({ uid: call.actor.id, dynamicId: id })
      tellInteraction({ uid, from: call.actor.id, type, childType, dynamicId: id })
    }
    return on(id).length
  }
}

const LONGEST_TEXT = 210
const MOST_PICTURES = 30

function publish(call: Call): void {
  const { fields, actor } = call
  const [text, type, content] = [fields.text('text', ''), fields.text('type') as NewDynamic['type'], fields.list<string>('content', [])]
  const fits = type === 'arr' ? text.trim() !== '' && !content.length : type === 'video' ? content.length === 1 && !!readVideo(content[0]) : type === 'image' && content.length > 0
  if (!fits || !content.every(isAddress))
    throw new Refusal('内容不能为空')
  if (text.length > LONGEST_TEXT || content.length > MOST_PICTURES)
    throw new Refusal('内容过长')
  const visibleType = fields.number('visibleType', EVERYBODY)
  if (!(visibleType >= EVERYBODY && visibleType <= NOT_CHOSEN))
    throw new Refusal('参数有误：visibleType', 400)
  call.created = dynamicPosts.add({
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

function relationPage(uids: number[], call: Call): DynamicListPage<FollowRelation> {
  const { actor, fields } = call
  if (fields.has('uid') && areApart(fields.number('uid'), actor.id))
    return { currentPage: 1, totalElements: 0, content: [] }
  const wanted = fields.text('name', '').trim().toLowerCase()
  const named = uids.filter(uid => [nameOf(uid), findFriend(actor.id, uid)?.alias ?? ''].some(name => name.toLowerCase().includes(wanted)))
  const currentPage = fields.number('currentPage', 1)
  const size = Math.min(200, Math.max(1, fields.number('size', PAGE)))
  const content = named.slice((currentPage - 1) * size, currentPage * size).map((userId): FollowRelation => ({
    userId,
    name: nameOf(userId),
    avatar: avatarOf(call, userId),
    motto: users.get(userId)?.motto ?? '',
    eachOther: !findRelation(actor.id, userId) ? 2 : findRelation(userId, actor.id) ? 1 : 0,
  }))
  return { currentPage, totalElements: named.length, content }
}

const postedBy = (uid: number) => newestFirst(dynamicsOf(uid))

/** What somebody marked last comes first; whoever was shut out learns nothing of it. */
function markedBy({ by }: typeof dynamicLikes, { fields, actor }: Call): Readonly<Dynamic>[] {
  const uid = fields.number('fid')
  return showsDynamics(uid, actor.id) ? by(uid).sort((one, other) => other.id - one.id).flatMap(({ dynamicId }) => findDynamic(dynamicId) ?? []) : []
}

function follow({ actor, fields }: Call): void {
  const followUid = fields.number('followUid')
  if (!users.get(followUid) || followUid === actor.id)
    throw new Refusal('用户不存在')
  if (findBlock(followUid, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  if (findRelation(actor.id, followUid))
    return
  relations.add({ uid: actor.id, followUid, createtime: now() })
  tellInteraction({ uid: followUid, from: actor.id, type: INTERACTION.follow, childType: 0 })
}

export function dynamics(route: Routes) {
  route.get('/momentNew/meList', (call): DynamicListPage<DynamicPost> => pageOf(postedBy(call.actor.id), call))
  route.get('/momentNew/otherUserList', (call): DynamicListPage<DynamicPost> => pageOf(postedBy(call.fields.number('fid')), call))
  route.get('/momentNew/giveLikeDynamic', (call): DynamicListPage<DynamicPost> => pageOf(markedBy(dynamicLikes, call), call))
  route.get('/momentNew/collectDynamic', (call): DynamicListPage<DynamicPost> => pageOf(markedBy(dynamicCollects, call), call))

  route.get('/momentNew/recommendList', (call): DynamicListPage<DynamicPost> => withAdvertisement(feedOf(dynamicPosts.all(), call)))
  route.get('/momentNew/cityWideList', (call): DynamicListPage<DynamicPost> =>
    feedOf(dynamicPosts.all().filter(({ cityName }) => !!cityName && cityName === call.fields.text('cityName', '')), call))
  route.get('/momentNew/friendList', (call): DynamicListPage<DynamicPost> =>
    feedOf(friendsOf(call.actor.id).flatMap(({ fid }) => dynamicsOf(fid)), call))
  route.get('/momentNew/followList', (call): DynamicListPage<DynamicPost> =>
    feedOf(followedBy(call.actor.id).flatMap(({ followUid }) => dynamicsOf(followUid)), call))

  route.get('/momentNew/dynamicDetails', (call): DynamicPost => shown(found(call), call))
  route.get('/momentNew/dynamicOperateSeveral', (call): DynamicCounts => shown(found(call), call))
  route.get('/momentNewLike/giveLike', turn(dynamicLikes, INTERACTION.like, INTERACTION_PART.post))
  route.get('/momentNewCollect/collect', turn(dynamicCollects, INTERACTION.collect, 0))
  route.get('/momentTranspond/transpond', (call): number => {
    const { id, transpondNum } = found(call)
    return dynamicPosts.change(id, { transpondNum: transpondNum + 1 }).transpondNum
  })
  route.get('/momentNew/delMomentNew', (call) => {
    const { id, uid } = found(call)
    if (uid !== call.actor.id)
      throw new Refusal('只能删除自己的动态')
    removeCommentsOn(id)
    dynamicPosts.remove(id)
  })
  route.once.post('/momentNew/publishDynamic', publish, dynamicPosts)

  route.get('/userAnchorRelation/followList', (call): DynamicListPage<FollowRelation> =>
    relationPage(followedBy(call.fields.number('uid')).map(({ followUid }) => followUid), call))
  route.get('/userAnchorRelation/fansList', (call): DynamicListPage<FollowRelation> =>
    relationPage(fansOf(call.fields.number('uid')).map(({ uid }) => uid), call))
  route.get('/userAnchorRelation/mutualFollowList', (call): DynamicListPage<FollowRelation> =>
    relationPage(mutualOf(call.actor.id).map(({ followUid }) => followUid), call))
  route.post('/userAnchorRelation/addUserAnchor', follow)
  route.post('/userAnchorRelation/delUserAnchor', ({ actor, fields }) => {
    const relation = findRelation(actor.id, fields.number('followUid'))
    if (relation)
      relations.remove(relation.id)
  })
  route.get('/userAnchorRelation/relationCount', ({ actor }): RelationCount => ({
    mutualFollowCount: mutualOf(actor.id).length,
    followCount: followedBy(actor.id).length,
    fansCount: fansOf(actor.id).length,
  }))
}
