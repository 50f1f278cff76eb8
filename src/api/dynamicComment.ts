import type { EarlierAttempt, Published } from './writes/pendingWrites'
import type { Id } from '@/common/ids'
import type { CountedPage } from '@/frame/pager'
import type { DynamicComment, NewComment } from '@/wire/dynamicComment'
import { sameId } from '@/common/ids'
import { count } from '@/common/read'
import { useUser } from '@/store/user'
import { dynamicComment } from '@/wire/dynamicComment'
import { ajax, isMissing } from './client'
import { dynamicOperateSeveral, listed } from './dynamics'
import { findListed } from './findListed'
import { turnTo } from './turnTo'
import { clearPending, findPublished } from './writes/pendingWrites'

/** What the user has written below a post, or below a comment */
const below = (post: Id, comment: Id = '') => comment ? `reply below ${comment}` : `comment on post ${post}`
const ownIn = ({ content = [] }: CountedPage<DynamicComment>): Published[] =>
  content.filter(({ uid }) => sameId(uid, useUser().user?.id)).map(({ content, createTime }) => ({ text: content, createTime }))

async function comments(url: string, params: { momentId: Id } | { parentId: Id }, currentPage: number) {
  const page = await listed(url, dynamicComment, { ...params, currentPage })
  const own = ownIn(page)
  clearPending('momentId' in params ? below(params.momentId) : below('', params.parentId), write => !!findPublished(own, write))
  return page
}
/** Pages count from 1. */
export const commentList = (momentId: Id, currentPage: number) => comments('/momentCommentNew/commentList', { momentId }, currentPage)
export const commentChildList = (parentId: Id, currentPage: number) => comments('/momentCommentNew/commentChildList', { parentId }, currentPage)

/** Both answer how many comments the post has now. */
export const publishComment = async (comment: NewComment): Promise<number> => {
  const { momentId, parentId, commentId, content } = comment
  async function findExisting(earlier: EarlierAttempt) {
    const own = ownIn(await (parentId ? commentChildList(parentId, 1) : commentList(momentId, 1)))
    return findPublished(own, earlier) && { data: (await dynamicOperateSeveral(momentId)).commentNum }
  }
  return (await ajax({ reads: count, url: '/momentCommentNew/publishComment', method: 'POST', data: comment, isJson: true, needToken: true, makes: { what: `${below(momentId, parentId)} ${commentId}`, mark: content, findExisting } })).data
}
/** Returns nothing when the comment was gone already. */
export async function momentCommentNewDelComment(commentId: Id, momentId: Id): Promise<number | undefined> {
  const isGone = () => isMissing(ajax({ url: '/momentCommentNew/commentChildList', params: { parentId: commentId, currentPage: 1 }, needToken: true, quiet: true }))
  const { data } = await ajax({ reads: count, url: '/momentCommentNew/delComment', params: { commentId }, needToken: true, mayBeEmpty: true, isDone: isGone })
  clearPending(below(momentId))
  clearPending('reply')
  return data
}

/** Where a comment stands: on a post, or below another comment */
export interface CommentPlace {
  id: Id
  post: Id
  parent?: Id
}

/** Sets the user's like or takes it away, and answers how it stands then. */
export const momentCommentLikeGiveLike = ({ id, post, parent }: CommentPlace, wanted: boolean): Promise<Pick<DynamicComment, 'isLike' | 'likeNum'>> =>
  turnTo(`like of comment ${id}`, {
    turn: async () => ({ isLike: wanted, likeNum: (await ajax({ reads: count, url: '/momentCommentLike/giveLike', params: { commentId: id }, needToken: true, patient: true })).data }),
    async look() {
      const found = await findListed(page => parent ? commentChildList(parent, page) : commentList(post, page), one => sameId(one.id, id))
      return { isLike: !!found?.isLike, likeNum: found?.likeNum ?? 0 }
    },
    isWanted: ({ isLike }) => isLike === wanted,
  })
