import type { Call, Routes } from '../kernel'
import type { Comment } from '../world/dynamicComments'
import type { DynamicComment } from '@/wire/dynamicComment'
import type { DynamicListPage } from '@/wire/dynamics'
import { INTERACTION, INTERACTION_PART } from '@/wire/interaction'
import { now } from '../clock'
import { avatarOf } from '../files/addresses'
import { tellInteraction } from '../messaging/interactionNews'
import { Refusal } from '../refusal'
import { commentLikes, comments, commentsOn, findCommentLike, likesOfComment, maySeeComment, removeComment, repliesTo } from '../world/dynamicComments'
import { findDynamic, maySeeDynamic } from '../world/dynamics'
import { nameOf } from '../world/people'

const PAGE = 20
const LONGEST = 1000

function foundPost(id: number, { actor }: Pick<Call, 'actor'>) {
  const dynamic = findDynamic(id)
  if (!dynamic || !maySeeDynamic(dynamic, actor.id))
    throw new Refusal('该动态已删除或不可见')
  return dynamic
}

function found(id: number, call: Call): Readonly<Comment> {
  const comment = comments.get(id)
  if (!comment || !maySeeComment(comment, call.actor.id))
    throw new Refusal('评论已删除')
  foundPost(comment.dynamicId, call)
  return comment
}

function shown({ id, uid, content, createTime, recoverUid }: Readonly<Comment>, call: Call): DynamicComment {
  return {
    id,
    uid,
    content,
    createTime,
    userName: nameOf(uid),
    avatar: avatarOf(call, uid),
    likeNum: likesOfComment(id).length,
    isLike: !!findCommentLike(call.actor.id, id),
    childCount: repliesTo(id, call.actor.id).length,
    ...recoverUid && { recoverUid, recoverName: nameOf(recoverUid) },
  }
}

function pageOf(all: Readonly<Comment>[], call: Call): DynamicListPage<DynamicComment> {
  const currentPage = call.fields.number('currentPage', 1)
  return { currentPage, totalElements: all.length, content: all.slice((currentPage - 1) * PAGE, currentPage * PAGE).map(one => shown(one, call)) }
}

function publish(call: Call): number {
  const { fields, actor } = call
  const dynamic = foundPost(fields.number('momentId'), call)
  const content = fields.text('content', '')
  if (!content.trim())
    throw new Refusal('评论内容不可为空')
  if (content.length > LONGEST)
    throw new Refusal('评论内容过长')
  const answered = fields.has('commentId') ? found(fields.number('commentId'), call) : undefined
  if (answered && answered.dynamicId !== dynamic.id)
    throw new Refusal('评论已删除')
  // Replies stand on one level: one to a reply names whom it answers.
  const parentId = answered && (answered.parentId ?? answered.id)
  const { id } = comments.add({ uid: actor.id, dynamicId: dynamic.id, parentId, recoverUid: answered?.parentId ? answered.uid : undefined, content, createTime: now() })
  call.created = id
  const notice = { from: actor.id, dynamicId: dynamic.id, commentId: id, commentParentId: parentId, commentContent: content }
  tellInteraction({ ...notice, uid: actor.id, type: INTERACTION.sent, childType: answered ? INTERACTION_PART.sentOnComment : INTERACTION_PART.sentOnPost })
  if (answered)
    tellInteraction({ ...notice, uid: answered.uid, type: INTERACTION.received, childType: INTERACTION_PART.onComment })
  if (answered?.uid !== dynamic.uid)
    tellInteraction({ ...notice, uid: dynamic.uid, type: INTERACTION.received, childType: INTERACTION_PART.onPost })
  return commentsOn(dynamic.id, actor.id).length
}

export function dynamicComment(route: Routes) {
  route.get('/momentCommentNew/commentList', (call): DynamicListPage<DynamicComment> => {
    const { id } = foundPost(call.fields.number('momentId'), call)
    return pageOf(commentsOn(id, call.actor.id).filter(({ parentId }) => !parentId).sort((one, other) => other.id - one.id), call)
  })
  route.get('/momentCommentNew/commentChildList', (call): DynamicListPage<DynamicComment> =>
    pageOf(repliesTo(found(call.fields.number('parentId'), call).id, call.actor.id), call))
  route.once.post('/momentCommentNew/publishComment', publish, comments)

  route.get('/momentCommentNew/delComment', (call): number => {
    const { id, uid, dynamicId } = found(call.fields.number('commentId'), call)
    if (uid !== call.actor.id)
      throw new Refusal('只能删除自己的评论')
    removeComment(id)
    return commentsOn(dynamicId, call.actor.id).length
  })

  route.get('/momentCommentLike/giveLike', (call): number => {
    const { id, uid, dynamicId, content, parentId } = found(call.fields.number('commentId'), call)
    const like = findCommentLike(call.actor.id, id)
    if (like) {
      commentLikes.remove(like.id)
    }
    else {
      commentLikes.add({ uid: call.actor.id, commentId: id })
      tellInteraction({ uid, from: call.actor.id, type: INTERACTION.like, childType: INTERACTION_PART.comment, dynamicId, commentId: id, commentContent: content, commentParentId: parentId })
    }
    return likesOfComment(id).length
  })
}
