import type { Id } from '@/common/ids'
import { ajax } from './client'
import { listed } from './dynamics'

/** A comment on a post, or a reply to one */
export interface DynamicComment {
  id: number
  uid: number
  userName: string
  avatar: string
  content: string
  likeNum: number
  isLike: boolean
  /** How many replies it has */
  childCount: number
  createTime: number
  /** Whom a reply answers, when that isn't the comment itself */
  recoverUid?: number
  recoverName?: string
}

export interface NewComment {
  momentId: Id
  /** The comment below which it stands; empty for one on the post */
  parentId: Id
  content: string
  /** 0 on the post, 1 a reply */
  type: 0 | 1
  recoverUid: Id
  /** What it answers */
  commentId: Id
  province?: string
  city?: string
}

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
