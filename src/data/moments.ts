import type { CommentRow, MomentRecordRow, MomentRow } from './types'
import type { SocketPacket } from '@/api/packet'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { NewRow } from '@/db/definition'
import type { Changed } from '@/db/records'
import { whereClause } from '@/db/conditions'
import { CommentTable, MomentRecordTable, MomentTable } from '@/db/messageTables'
import { insert, remove, select, update } from '@/db/records'
import { database } from '@/db/session'

type NewComment = NewRow<typeof CommentTable>
type NewMoment = NewRow<typeof MomentTable> & { commentList?: NewComment[] }

export type Moment = MomentRow & { commentList: CommentRow[] }

/** One page of the moments that this device has seen, newest first, with their comments */
export async function getFzList(page = 0, size = 20, where: Where<typeof MomentTable> = {}, db = database()): Promise<Moment[]> {
  const { sql, values } = whereClause(MomentTable, where)
  const moments = await db.all<MomentRow>(`SELECT * FROM Moments${sql} ORDER BY createTime DESC, id DESC LIMIT ? OFFSET ?`, [...values, size, page * size])
  const comments: CommentRow[] = await select(CommentTable, { momentId: { in: moments.map(({ id }) => id) } }, db)
  return moments.map(moment => ({ ...moment, commentList: comments.filter(({ momentId }) => momentId === moment.id).reverse() }))
}

export async function insertFzList(moments: NewMoment[], db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await insert(MomentTable, moments.map(({ commentList: _, ...moment }) => moment), tx)
    await insertComment(moments.flatMap(({ commentList = [] }) => commentList), tx)
  })
}

export async function insertComment(comments: NewComment[], db = database()): Promise<void> {
  await insert(CommentTable, comments.map(comment => ({ ...comment, deleted: comment.deleted === true || comment.deleted === 1 })), db)
}

export async function deleteComment(id: Id, db = database()): Promise<void> {
  await remove(CommentTable, { id }, db)
}

/** Marks a comment as deleted; it stays because others have replied to it. */
export async function updateComment(id: Id, db = database()): Promise<void> {
  await update(CommentTable, { id }, { deleted: 1 }, db)
}

export async function deleteMoment(id: Id, db = database()): Promise<void> {
  await remove(MomentTable, { id }, db)
}

/** Keeps notices of new moments and comments, as the channel brings them. */
export async function insertMomentRecords(notices: (SocketPacket & { isMe?: number, uid?: Id })[], db = database()): Promise<void> {
  await insert(MomentRecordTable, notices, db)
}

export function findMomentRecords(where: Where<typeof MomentRecordTable> = {}, db = database()): Promise<MomentRecordRow[]> {
  return select(MomentRecordTable, where, db)
}

export async function updateMomentRecords(ids: Id[], changed: Changed<typeof MomentRecordTable> = { unread: 0 }, db = database()): Promise<void> {
  await update(MomentRecordTable, { id: { in: ids } }, changed, db)
}

/** The comment or like that these notices tell of is gone. */
export async function deleteMomentRecords(commentId: Id, db = database()): Promise<void> {
  await remove(MomentRecordTable, { content: String(commentId), action: '502' }, db)
}
