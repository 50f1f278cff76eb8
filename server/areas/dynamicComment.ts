/*
 * Serves the comments on posts: listing, publishing, deleting and liking them. Each handler first
 * looks up the post or comment through a check of what the requesting user may see, so a refusal
 * comes before any change. Publishing stores the comment and then notifies the people concerned.
 * Comment counts and lists are computed for the requesting user, so two users may get different
 * results for the same post.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Comment } from '../world/dynamicComments'
import type { DynamicComment } from '@/wire/dynamicComment'
import type { DynamicListPage } from '@/wire/dynamics'
import { INTERACTION, INTERACTION_PART } from '@/wire/interaction'
import { now } from '../clock'
import { avatarUrl } from '../files/urls'
import { addInteractionNotice } from '../messaging/addInteractionNotice'
import { Refusal } from '../refusal'
import { commentLikes, comments, findCommentLike, isCommentHiddenByBlock, likesOfComment, removeCommentWithReplies, visibleCommentsAndRepliesOn, visibleRepliesTo } from '../world/dynamicComments'
import { dynamics, maySeeDynamic } from '../world/dynamics'
import { nameOf } from '../world/people'

const PAGE_SIZE = 20
const MAX_LENGTH = 1000

/**
 * A missing post and a hidden one get the same refusal, so the answer doesn't reveal that a hidden
 * post exists.
 */
function getVisiblePost(id: number, { actor }: Pick<SignedInRequest, 'actor'>) {
  const dynamic = dynamics.get(id)
  if (!dynamic || !maySeeDynamic(dynamic, actor.id))
    throw new Refusal('该动态已删除或不可见')
  return dynamic
}

/**
 * Also checks the post, so that a comment can't be read, answered or liked by its id once its post
 * is out of the user's sight.
 */
function getVisibleComment(id: number, request: SignedInRequest): Readonly<Comment> {
  const comment = comments.get(id)
  if (!comment || isCommentHiddenByBlock(comment, request.actor.id))
    throw new Refusal('评论已删除')
  getVisiblePost(comment.dynamicId, request)
  return comment
}

/**
 * `childCount` counts just the replies that the requesting user sees. A comment without
 * `recoverUid` gets neither that field nor `recoverName`, because spreading `undefined` adds
 * nothing.
 */
function toDynamicComment({ id, uid, content, createTime, recoverUid }: Readonly<Comment>, request: SignedInRequest): DynamicComment {
  return {
    id,
    uid,
    content,
    createTime,
    userName: nameOf(uid),
    avatar: avatarUrl(request, uid),
    likeNum: likesOfComment(id).length,
    isLike: !!findCommentLike(request.actor.id, id),
    childCount: visibleRepliesTo(id, request.actor.id).length,
    ...recoverUid && { recoverUid, recoverName: nameOf(recoverUid) },
  }
}

/**
 * Pages count from 1: page 2 holds the entries with indexes 20 to 39. A page past the end has no
 * content but still the full total.
 */
function pageOf(all: Readonly<Comment>[], request: SignedInRequest): DynamicListPage<DynamicComment> {
  const currentPage = request.fields.number('currentPage', 1)
  return { currentPage, totalElements: all.length, content: all.slice((currentPage - 1) * PAGE_SIZE, currentPage * PAGE_SIZE).map(one => toDynamicComment(one, request)) }
}

function publishComment(request: SignedInRequest): number {
  const { fields, actor } = request
  const dynamic = getVisiblePost(fields.number('momentId'), request)
  const content = fields.text('content', '')
  // Trimming serves this test alone; the text is stored as it was sent.
  if (!content.trim())
    throw new Refusal('评论内容不可为空')
  if (content.length > MAX_LENGTH)
    throw new Refusal('评论内容过长')
  const repliedComment = fields.has('commentId') ? getVisibleComment(fields.number('commentId'), request) : undefined
  // Without this, a reply could be stored on one post under a parent that belongs to another.
  if (repliedComment && repliedComment.dynamicId !== dynamic.id)
    throw new Refusal('评论已删除')
  // Replies have only one level: a reply to a reply is stored under the same comment, with the user whom it answers in
  // `recoverUid`.
  const parentId = repliedComment && (repliedComment.parentId ?? repliedComment.id)
  // If comment 5 is at the top level, a reply to it gets `parentId` 5 and no `recoverUid`. A reply
  // to that reply also gets `parentId` 5, plus the uid of the reply's author.
  const { id } = comments.add({ uid: actor.id, dynamicId: dynamic.id, parentId, recoverUid: repliedComment?.parentId ? repliedComment.uid : undefined, content, createTime: now() })
  request.created = id
  const notice = { from: actor.id, dynamicId: dynamic.id, commentId: id, commentParentId: parentId, commentContent: content }
  // The commenter gets an entry too, with the same user as `uid` and `from`.
  addInteractionNotice({ ...notice, uid: actor.id, type: INTERACTION.sent, childType: repliedComment ? INTERACTION_PART.sentOnComment : INTERACTION_PART.sentOnPost })
  if (repliedComment)
    addInteractionNotice({ ...notice, uid: repliedComment.uid, type: INTERACTION.received, childType: INTERACTION_PART.onComment })
  // Skipped if the post's author also wrote the answered comment, as the notice above has already
  // reached them. For a comment on the post itself, the left side is `undefined`, so the author is
  // notified.
  if (repliedComment?.uid !== dynamic.uid)
    addInteractionNotice({ ...notice, uid: dynamic.uid, type: INTERACTION.received, childType: INTERACTION_PART.onPost })
  return visibleCommentsAndRepliesOn(dynamic.id, actor.id).length
}

export function dynamicCommentRoutes(route: Routes) {
  route.get('/momentCommentNew/commentList', (request): DynamicListPage<DynamicComment> => {
    const { id } = getVisiblePost(request.fields.number('momentId'), request)
    // Lists top-level comments with the highest id first; replies are fetched per comment through
    // the next endpoint. `filter` creates a new array, so sorting doesn't reorder its source.
    return pageOf(visibleCommentsAndRepliesOn(id, request.actor.id).filter(({ parentId }) => !parentId).sort((one, other) => other.id - one.id), request)
  })
  route.get('/momentCommentNew/commentChildList', (request): DynamicListPage<DynamicComment> =>
    pageOf(visibleRepliesTo(getVisibleComment(request.fields.number('parentId'), request).id, request.actor.id), request))
  route.once.post('/momentCommentNew/publishComment', publishComment, comments)

  route.get('/momentCommentNew/delComment', (request): number => {
    const { id, uid, dynamicId } = getVisibleComment(request.fields.number('commentId'), request)
    // Applies to the post's author as well: they can't delete other people's comments on their
    // post.
    if (uid !== request.actor.id)
      throw new Refusal('只能删除自己的评论')
    removeCommentWithReplies(id)
    return visibleCommentsAndRepliesOn(dynamicId, request.actor.id).length
  })

  route.get('/momentCommentLike/giveLike', (request): number => {
    const { id, uid, dynamicId, content, parentId } = getVisibleComment(request.fields.number('commentId'), request)
    // The same request adds the like or takes it back, depending on whether one exists. Just
    // adding creates a notice.
    const like = findCommentLike(request.actor.id, id)
    if (like) {
      commentLikes.remove(like.id)
    }
    else {
      commentLikes.add({ uid: request.actor.id, commentId: id })
      addInteractionNotice({ uid, from: request.actor.id, type: INTERACTION.like, childType: INTERACTION_PART.comment, dynamicId, commentId: id, commentContent: content, commentParentId: parentId })
    }
    return likesOfComment(id).length
  })
}
