import type { Id } from '@/common/ids'
import type { NewComment } from '@/wire/dynamicComment'
import { momentCommentNewDelComment, publishComment } from '@/api/dynamicComment'
import { raise } from '@/frame/news'

/** Comments on a post. Wherever it is shown, the post knows at once how many it has. */

export async function writeComment(comment: NewComment): Promise<void> {
  raise('dynamicChanged', { id: Number(comment.momentId), commentNum: await publishComment(comment) })
}

export async function removeComment(id: Id, post: Id): Promise<void> {
  const commentNum = await momentCommentNewDelComment(id, post)
  // Somebody else may have removed it before, and then nobody counts.
  if (commentNum !== undefined)
    raise('dynamicChanged', { id: Number(post), commentNum })
}
