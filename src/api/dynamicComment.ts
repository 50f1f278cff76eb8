import type { EarlierAttempt, Published } from './writes/pendingWrites'
import type { Id } from '@/common/ids'
import type { CountedPage } from '@/frame/pager'
import type { DynamicComment, NewComment } from '@/wire/dynamicComment'
import { sameId } from '@/common/ids'
import { requiredNumber } from '@/common/schema'
import { useUser } from '@/store/user'
import { dynamicComment } from '@/wire/dynamicComment'
import { ajax, isRecordMissing } from './client'
import { dynamicOperateSeveral, fetchPage } from './dynamics'
import { findInPages } from './findInPages'
import { toggleTo } from './toggleTo'
import { clearPending, findRecordCreatedBy } from './writes/pendingWrites'

/** The key for pending comments on a post or replies to a comment */
const pendingKeyOf = (post: Id, comment: Id = '') => comment ? `reply below ${comment}` : `comment on post ${post}`
const ownCommentsOf = ({ content = [] }: CountedPage<DynamicComment>): Published[] =>
  content.filter(({ uid }) => sameId(uid, useUser().user?.id)).map(({ content, createTime }) => ({ text: content, createTime }))

async function fetchComments(url: string, params: { momentId: Id } | { parentId: Id }, currentPage: number) {
  const page = await fetchPage(url, dynamicComment, { ...params, currentPage })
  const own = ownCommentsOf(page)
  clearPending('momentId' in params ? pendingKeyOf(params.momentId) : pendingKeyOf('', params.parentId), write => !!findRecordCreatedBy(own, write))
  return page
}
/** Pages start at 1. */
export const commentList = (momentId: Id, currentPage: number) => fetchComments('/momentCommentNew/commentList', { momentId }, currentPage)
export const commentChildList = (parentId: Id, currentPage: number) => fetchComments('/momentCommentNew/commentChildList', { parentId }, currentPage)

/** Returns the post's new number of comments. */
export const publishComment = async (comment: NewComment): Promise<number> => {
  const { momentId, parentId, commentId, content } = comment
  async function findExisting(earlier: EarlierAttempt) {
    const own = ownCommentsOf(await (parentId ? commentChildList(parentId, 1) : commentList(momentId, 1)))
    return findRecordCreatedBy(own, earlier) && { data: (await dynamicOperateSeveral(momentId)).commentNum }
  }
  return (await ajax({ reads: requiredNumber, url: '/momentCommentNew/publishComment', method: 'POST', data: comment, isJson: true, needToken: true, makes: { what: `${pendingKeyOf(momentId, parentId)} ${commentId}`, mark: content, findExisting } })).data
}
/** Returns the post's new number of comments, or undefined if the comment was deleted before. */
export async function momentCommentNewDelComment(commentId: Id, momentId: Id): Promise<number | undefined> {
  const isGone = () => isRecordMissing(ajax({ url: '/momentCommentNew/commentChildList', params: { parentId: commentId, currentPage: 1 }, needToken: true, quiet: true }))
  const { data } = await ajax({ reads: requiredNumber, url: '/momentCommentNew/delComment', params: { commentId }, needToken: true, mayBeEmpty: true, isDone: isGone })
  clearPending(pendingKeyOf(momentId))
  clearPending('reply')
  return data
}

/** A comment with its post and, for a reply, its parent comment */
export interface CommentPath {
  id: Id
  post: Id
  parent?: Id
}

/** Likes or unlikes a comment and returns its new state. */
export const momentCommentLikeGiveLike = ({ id, post, parent }: CommentPath, wanted: boolean): Promise<Pick<DynamicComment, 'isLike' | 'likeNum'>> =>
  toggleTo(`like of comment ${id}`, {
    toggle: async () => ({ isLike: wanted, likeNum: (await ajax({ reads: requiredNumber, url: '/momentCommentLike/giveLike', params: { commentId: id }, needToken: true, callerRetries: true })).data }),
    async fetchState() {
      const found = await findInPages(page => parent ? commentChildList(parent, page) : commentList(post, page), one => sameId(one.id, id))
      return { isLike: !!found?.isLike, likeNum: found?.likeNum ?? 0 }
    },
    isReached: ({ isLike }) => isLike === wanted,
  })
