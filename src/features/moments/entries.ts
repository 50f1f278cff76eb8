/*
 * Adds and removes likes, comments and whole moments, on the server first and in the local
 * database after that. If a request is rejected, the error reaches the caller and the store stays
 * as it was. The writing functions take the database handle before their first `await` and pass it
 * on, so that the write uses the handle from the start of the action.
 */
import type { StoredMoment } from '@/data/moments'
import type { CommentRow } from '@/data/types'
import { delFzCom, delPubFz, praiseFzCom, sendFzCom } from '@/api/moment'
import { sameId } from '@/common/ids'
import { deleteMoment, insertComment, takeEntryBack } from '@/data/moments'
import { database } from '@/db/session'
import { confirm } from '@/frame/overlays'
import { COMMENT, LIKE, REPLY } from '@/wire/moment'

/** What is done with a moment. The store changes once the server has agreed, and with it every page that shows the moment. */

export const ownLike = ({ commentList }: StoredMoment): CommentRow | undefined =>
  commentList.find(({ type, uid, deleted }) => type === LIKE && !deleted && sameId(uid, database().userId))

/** Likes a moment, or takes the like back. */
export async function toggleLike(moment: StoredMoment): Promise<void> {
  // The choice between liking and unliking rests on the `commentList` passed in, so callers must
  // hand over a current moment.
  const [known, db] = [ownLike(moment), database()]
  if (known) {
    await delFzCom(known.id, moment.id)
    return takeEntryBack(known.id, db)
  }
  const { data: id, timestamp: createTime } = await praiseFzCom(moment.id)
  await insertComment([{ id, momentId: moment.id, uid: db.userId, type: LIKE, createTime }], db)
}

export async function writeComment(momentId: number, content: string, parentId?: number): Promise<void> {
  const db = database()
  // Only `undefined` makes this a comment. With `parentId` 7 the request carries `type: REPLY,
  // parentId: 7` and no `uid`; the stored row gets the `uid` in both cases.
  const entry = parentId === undefined ? { momentId, content, type: COMMENT, uid: db.userId } : { momentId, content, type: REPLY, parentId }
  const { data: id, timestamp: createTime } = await sendFzCom(entry)
  await insertComment([{ ...entry, id, uid: db.userId, createTime }], db)
}

export async function takeCommentBack({ id, momentId }: CommentRow): Promise<void> {
  const db = database()
  await delFzCom(id, momentId)
  await takeEntryBack(id, db)
}

export async function removeComment(comment: CommentRow): Promise<void> {
  if (await confirm('确定要删除该条评论吗？', { title: '删除评论', danger: true }))
    await takeCommentBack(comment)
}

/** Answers whether the moment is gone. */
export async function removeMoment({ id }: StoredMoment): Promise<boolean> {
  const db = database()
  // Cancelling ends here with false, before any request; a failed request throws instead.
  if (!await confirm('确定要删除该条动态吗？', { title: '删除动态', danger: true }))
    return false
  await delPubFz(id)
  await deleteMoment(id, db)
  return true
}
