/*
 * Carries out likes, comments and deletions in two steps: the request to the server, then the
 * matching change in the local database. The order matters because new entries are stored under
 * the id and time from the server's reply, and because a rejected request must leave the stored
 * data alone. Deleting from the user's side goes through a confirmation, which wraps the plain
 * deletion.
 */
import type { StoredMoment } from '@/data/moments'
import type { CommentRow } from '@/data/types'
import { delFzCom, delPubFz, praiseFzCom, sendFzCom } from '@/api/moment'
import { sameId } from '@/common/ids'
import { deleteCommentOrLike, deleteMoment, insertComment } from '@/data/moments'
import { database } from '@/db/currentDatabase'
import { confirm } from '@/frame/overlays'
import { COMMENT, LIKE, REPLY } from '@/wire/moment'

/**
 * Actions on moments. Each changes the local database once the server has accepted the change, which updates every page
 * that displays the moment.
 */

export const ownLikeOf = ({ commentList }: StoredMoment): CommentRow | undefined =>
  commentList.find(({ type, uid, deleted }) => type === LIKE && !deleted && sameId(uid, database().userId))

export async function toggleMomentLike(moment: StoredMoment): Promise<void> {
  // Both values are read before the first `await`, so the request and the write that follows it
  // refer to the same like and the same database handle.
  const [existingLike, db] = [ownLikeOf(moment), database()]
  if (existingLike) {
    await delFzCom(existingLike.id, moment.id)
    return deleteCommentOrLike(existingLike.id, db)
  }
  // The like can't be stored earlier, since its id comes from this reply and is needed to take the
  // like back later.
  const { data: id, timestamp: createTime } = await praiseFzCom(moment.id)
  await insertComment([{ id, momentId: moment.id, uid: db.userId, type: LIKE, createTime }], db)
}

export async function sendMomentComment(momentId: number, content: string, parentId?: number): Promise<void> {
  const db = database()
  // A reply is sent without `uid`, a comment with it. The row stored below adds `uid` either way,
  // because `ownLikeOf` and similar lookups compare it.
  const entry = parentId === undefined ? { momentId, content, type: COMMENT, uid: db.userId } : { momentId, content, type: REPLY, parentId }
  const { data: id, timestamp: createTime } = await sendFzCom(entry)
  await insertComment([{ ...entry, id, uid: db.userId, createTime }], db)
}

export async function deleteComment({ id, momentId }: CommentRow): Promise<void> {
  const db = database()
  await delFzCom(id, momentId)
  await deleteCommentOrLike(id, db)
}

export async function confirmAndDeleteComment(comment: CommentRow): Promise<void> {
  if (await confirm('确定要删除该条评论吗？', { title: '删除评论', danger: true }))
    await deleteComment(comment)
}

/** Deletes a moment if the user confirms it; returns false if the user cancels. */
export async function confirmAndDeleteMoment({ id }: StoredMoment): Promise<boolean> {
  const db = database()
  if (!await confirm('确定要删除该条动态吗？', { title: '删除动态', danger: true }))
    return false
  // If this throws, the moment stays in the database and the caller gets the error, not false.
  await delPubFz(id)
  await deleteMoment(id, db)
  return true
}
