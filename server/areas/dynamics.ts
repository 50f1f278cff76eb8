import type { Call, Routes } from '../kernel'
import type { Dynamic } from '../world/dynamics'
import type { DynamicListPage, DynamicPost, ImRoomForeshow, RelationCount } from '@/api/dynamics'
import { BLOCKED_BY_PEER } from '@/common/refusals'
import { readMoment } from '@/common/time'
import { avatarOf, originOf } from '../files/addresses'
import { Refusal } from '../refusal'
import { dynamicCollects, dynamicLikes, dynamicsOf, findDynamic, maySeeDynamic } from '../world/dynamics'
import { foreshowsOf } from '../world/foreshows'
import { findBlock, nameOf, users } from '../world/people'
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
    // The first world's pictures don't know where it stands.
    content: content.map(one => one.startsWith('/') ? originOf(call) + one : one),
    transpondNum,
    state,
    likeNum: dynamicLikes.on(id).length,
    isLike: !!dynamicLikes.find(actor.id, id),
    commentNum: 0,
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

const postedBy = (uid: number) => dynamicsOf(uid).sort((one, other) => other.createTime - one.createTime || other.id - one.id)

/** What somebody marked last comes first. */
const markedBy = (uid: number, { by }: typeof dynamicLikes) =>
  by(uid).sort((one, other) => other.id - one.id).flatMap(({ dynamicId }) => findDynamic(dynamicId) ?? [])

function follow({ actor, fields }: Call): void {
  const followUid = fields.number('followUid')
  if (!users.get(followUid) || followUid === actor.id)
    throw new Refusal('用户不存在')
  if (findBlock(followUid, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  if (!findRelation(actor.id, followUid))
    relations.add({ uid: actor.id, followUid })
}

export function dynamics(route: Routes) {
  route.get('/momentNew/meList', (call): DynamicListPage<DynamicPost> => pageOf(postedBy(call.actor.id), call))
  route.get('/momentNew/otherUserList', (call): DynamicListPage<DynamicPost> => pageOf(postedBy(call.fields.number('fid')), call))
  route.get('/momentNew/giveLikeDynamic', (call): DynamicListPage<DynamicPost> => pageOf(markedBy(call.fields.number('fid'), dynamicLikes), call))
  route.get('/momentNew/collectDynamic', (call): DynamicListPage<DynamicPost> => pageOf(markedBy(call.fields.number('fid'), dynamicCollects), call))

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

  route.get('/imRoomForeshow/getRecentlyForeshow', ({ fields }): ImRoomForeshow | undefined =>
    foreshowsOf(fields.number('userId'))
      .filter(({ openRoomTime }) => readMoment(openRoomTime) > Date.now())
      .sort((one, other) => readMoment(one.openRoomTime) - readMoment(other.openRoomTime))
      .at(0))
}
