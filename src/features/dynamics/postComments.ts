import type { Id } from '@/common/ids'
import type { NewDynamicComment } from '@/wire/dynamicComment'
import { momentCommentNewDelComment, publishComment } from '@/api/dynamicComment'
import { emitAppEvent } from '@/frame/appEvents'

/**
 * Publishes a comment and updates the post's comment count wherever it's displayed. Lists of comments aren't updated:
 * the caller reloads its own.
 */
export async function publishCommentAndUpdateCount(comment: NewDynamicComment): Promise<void> {
  emitAppEvent('dynamicChanged', { id: Number(comment.momentId), commentNum: await publishComment(comment) })
}

/** Deletes a comment and updates the post's comment count. The caller removes the comment from its own list. */
export async function deleteCommentAndUpdateCount(id: Id, postId: Id): Promise<void> {
  const commentNum = await momentCommentNewDelComment(id, postId)
  // The server returns no count if the comment had already been deleted.
  if (commentNum !== undefined)
    emitAppEvent('dynamicChanged', { id: Number(postId), commentNum })
}
