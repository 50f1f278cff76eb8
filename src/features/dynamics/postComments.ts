import type { Id } from '@/common/ids'
import type { NewComment } from '@/wire/dynamicComment'
import { momentCommentNewDelComment, publishComment } from '@/api/dynamicComment'
import { emitAppEvent } from '@/frame/appEvents'

/** Publishes a comment and updates the post's comment count wherever it's displayed. */

export async function writeComment(comment: NewComment): Promise<void> {
  emitAppEvent('dynamicChanged', { id: Number(comment.momentId), commentNum: await publishComment(comment) })
}

export async function removeComment(id: Id, post: Id): Promise<void> {
  const commentNum = await momentCommentNewDelComment(id, post)
  // Without a count the comment had been removed before.
  if (commentNum !== undefined)
    emitAppEvent('dynamicChanged', { id: Number(post), commentNum })
}
