import type { Id } from '@/common/ids'
import type { DynamicComment, NewComment } from '@/wire/dynamicComment'
import { ajax } from './client'
import { listed } from './dynamics'

const get = async <T>(url: string, params: Record<string, unknown>): Promise<T> => (await ajax<T>({ url, params, needToken: true })).data

/** Pages count from 1. */
export const commentList = (momentId: Id, currentPage: number) => listed<DynamicComment>('/momentCommentNew/commentList', { momentId, currentPage })
export const commentChildList = (parentId: Id, currentPage: number) => listed<DynamicComment>('/momentCommentNew/commentChildList', { parentId, currentPage })

/** Both answer how many comments the post has now. */
export const publishComment = async (comment: NewComment): Promise<number> =>
  (await ajax<number>({ url: '/momentCommentNew/publishComment', method: 'POST', data: comment, isJson: true, needToken: true })).data
export const momentCommentNewDelComment = (commentId: Id) => get<number>('/momentCommentNew/delComment', { commentId })

/** Turns the user's like, and answers how many the comment has now. */
export const momentCommentLikeGiveLike = (commentId: Id) => get<number>('/momentCommentLike/giveLike', { commentId })
