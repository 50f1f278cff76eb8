import type { Id } from '@/common/ids'
import type { NewComment } from '@/wire/dynamicComment'
import { commentChildList, commentList, momentCommentNewDelComment, publishComment } from '@/api/dynamicComment'
import { sameId } from '@/common/ids'
import { raise } from '@/frame/news'
import { useUser } from '@/store/user'
import { publishOnce } from '../publishing/publishOnce'
import { refreshCounts } from './posts'

/** Comments on a post. Wherever it is shown, the post knows at once how many it has. */

export async function writeComment(comment: NewComment): Promise<void> {
  const { momentId, parentId, commentId, content } = comment
  const id = Number(momentId)
  async function latest() {
    const { content: comments = [] } = await (parentId ? commentChildList(parentId, 1) : commentList(momentId, 1))
    return comments.filter(({ uid }) => sameId(uid, useUser().user?.id)).map(({ content, createTime }) => ({ text: content, createTime }))
  }
  let commentNum: number | undefined
  await publishOnce(`comment on post ${momentId} ${commentId}`, { text: content }, latest, async () => commentNum = await publishComment(comment))
  if (commentNum === undefined)
    return refreshCounts(id)
  raise('dynamicChanged', { id, commentNum })
}

export async function removeComment(id: Id, post: Id): Promise<void> {
  const commentNum = await momentCommentNewDelComment(id)
  // Somebody else may have removed it before, and then nobody counts.
  if (commentNum !== undefined)
    raise('dynamicChanged', { id: Number(post), commentNum })
}
