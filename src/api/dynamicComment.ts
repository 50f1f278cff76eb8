import type { EarlierAttempt, ListedRecord } from './writes/pendingWrites'
import type { Id } from '@/common/ids'
import type { CountedPage } from '@/frame/pager'
import type { DynamicComment, NewDynamicComment } from '@/wire/dynamicComment'
import { sameId } from '@/common/ids'
import { requiredNumber } from '@/common/schema'
import { useUser } from '@/store/user'
import { dynamicComment } from '@/wire/dynamicComment'
import { ajax, checkRecordMissing } from './client'
import { dynamicOperateSeveral, fetchCountedPage } from './dynamics'
import { findInPages } from './findInPages'
import { toggleWithSafeRetry } from './toggleWithSafeRetry'
import { findCreatedRecordIn, forgetAttempts } from './writes/pendingWrites'

/** Returns what identifies pending comments on a post or, with `commentId`, pending replies to that comment. */
const pendingKeyOf = (postId: Id, commentId: Id = '') => commentId ? `reply below ${commentId}` : `comment on post ${postId}`
const ownCommentsOf = ({ content = [] }: CountedPage<DynamicComment>): ListedRecord[] =>
  content.filter(({ uid }) => sameId(uid, useUser().user?.id)).map(({ content, createTime }) => ({ text: content, createTime }))

async function fetchComments(url: string, params: { momentId: Id } | { parentId: Id }, currentPage: number) {
  const page = await fetchCountedPage(url, dynamicComment, { ...params, currentPage })
  const ownComments = ownCommentsOf(page)
  forgetAttempts('momentId' in params ? pendingKeyOf(params.momentId) : pendingKeyOf('', params.parentId), write => !!findCreatedRecordIn(ownComments, write))
  return page
}
/** Fetches the comments on a post; `currentPage` starts at 1. */
export const commentList = (momentId: Id, currentPage: number) => fetchComments('/momentCommentNew/commentList', { momentId }, currentPage)
export const commentChildList = (parentId: Id, currentPage: number) => fetchComments('/momentCommentNew/commentChildList', { parentId }, currentPage)

/** Publishes a comment or a reply, and returns the post's new number of comments. */
export const publishComment = async (comment: NewDynamicComment): Promise<number> => {
  const { momentId, parentId, commentId, content } = comment
  async function findExisting(earlier: EarlierAttempt) {
    const ownComments = ownCommentsOf(await (parentId ? commentChildList(parentId, 1) : commentList(momentId, 1)))
    return findCreatedRecordIn(ownComments, earlier) && { data: (await dynamicOperateSeveral(momentId)).commentNum }
  }
  return (await ajax({ reads: requiredNumber, url: '/momentCommentNew/publishComment', method: 'POST', data: comment, isJson: true, needToken: true, makes: { what: `${pendingKeyOf(momentId, parentId)} ${commentId}`, mark: content, findExisting } })).data
}
/** Deletes a comment and returns the post's new number of comments, or undefined if the comment was already deleted. */
export async function momentCommentNewDelComment(commentId: Id, momentId: Id): Promise<number | undefined> {
  const isGone = () => checkRecordMissing(ajax({ url: '/momentCommentNew/commentChildList', params: { parentId: commentId, currentPage: 1 }, needToken: true, quiet: true }))
  const { data } = await ajax({ reads: requiredNumber, url: '/momentCommentNew/delComment', params: { commentId }, needToken: true, mayBeEmpty: true, isDone: isGone })
  forgetAttempts(pendingKeyOf(momentId))
  forgetAttempts('reply')
  return data
}

/** The ids that locate a comment: its own, that of the post and, for a reply, that of the parent comment */
export interface CommentPath {
  id: Id
  post: Id
  parent?: Id
}

/** Likes or unlikes a comment. Returns whether it is liked now, and its number of likes. */
export const momentCommentLikeGiveLike = ({ id, post, parent }: CommentPath, shouldLike: boolean): Promise<Pick<DynamicComment, 'isLike' | 'likeNum'>> =>
  toggleWithSafeRetry(`like of comment ${id}`, {
    toggle: async () => ({ isLike: shouldLike, likeNum: (await ajax({ reads: requiredNumber, url: '/momentCommentLike/giveLike', params: { commentId: id }, needToken: true, callerRetries: true })).data }),
    async fetchState() {
      const listedComment = await findInPages(page => parent ? commentChildList(parent, page) : commentList(post, page), one => sameId(one.id, id))
      return { isLike: !!listedComment?.isLike, likeNum: listedComment?.likeNum ?? 0 }
    },
    isReached: ({ isLike }) => isLike === shouldLike,
  })
