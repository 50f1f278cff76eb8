import type { Id } from '@/common/ids'
import type { NewComment } from '@/wire/dynamicComment'
import { count } from '@/common/read'
import { dynamicComment } from '@/wire/dynamicComment'
import { ajax, isMissing } from './client'
import { listed } from './dynamics'

/** Pages count from 1. */
export const commentList = (momentId: Id, currentPage: number) => listed('/momentCommentNew/commentList', dynamicComment, { momentId, currentPage })
export const commentChildList = (parentId: Id, currentPage: number) => listed('/momentCommentNew/commentChildList', dynamicComment, { parentId, currentPage })

/** Both answer how many comments the post has now. */
export const publishComment = async (comment: NewComment): Promise<number> =>
  (await ajax({ reads: count, url: '/momentCommentNew/publishComment', method: 'POST', data: comment, isJson: true, needToken: true })).data
export const momentCommentNewDelComment = async (commentId: Id): Promise<number | undefined> => (await ajax({ reads: count, url: '/momentCommentNew/delComment', params: { commentId }, needToken: true, once: true, mayBeEmpty: true, isGone: () => isMissing(ajax({ url: '/momentCommentNew/commentChildList', params: { parentId: commentId, currentPage: 1 }, needToken: true, quiet: true })) })).data

/** Turns the user's like, and answers how many the comment has now. */
export const momentCommentLikeGiveLike = async (commentId: Id): Promise<number> =>
  (await ajax({ reads: count, url: '/momentCommentLike/giveLike', params: { commentId }, needToken: true, once: true })).data
