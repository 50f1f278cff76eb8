import type { CommentRow, MomentRecordRow, MomentRow } from './types'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { Database, SqlValue } from '@/db/database'
import type { RowInput } from '@/db/definition'
import type { UpdateValues } from '@/db/queries'
import type { MomentComment, MomentPost } from '@/wire/moment'
import type { SocketPacket } from '@/wire/packet'
import { tryParseJson } from '@/common/json'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { CommentTable, MomentRecordTable, MomentTable } from '@/db/messageTables'
import { insert, insertMissingRows, remove, select, selectFirst, update } from '@/db/queries'
import { emitAppEvent } from '@/frame/appEvents'
import { getItemOwnedBy } from '@/store/cache'
import { ACTION } from '@/wire/packets'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** Lists must remove the posts of this author, whom the user has blocked or hidden, or who has blocked the user. */
    authorBlocked: number
  }
}

type NewComment = RowInput<typeof CommentTable>

/** A moment's position in the list, which is sorted newest first */
export type MomentPosition = Pick<MomentRow, 'createTime' | 'id'>

/** A continuous part of the moments list, of one author or of the whole timeline */
export interface MomentRange {
  uid?: number
  /** The range starts after this moment; by default, with the newest one. */
  after?: MomentPosition
  /** The range ends with this moment, its oldest; by default, with the oldest one that is stored. */
  last?: MomentPosition
}

export type StoredMoment = MomentRow & { commentList: CommentRow[] }

/** Tables that the moments lists depend on */
export const MOMENT_TABLES = ['Moments', 'Comments', 'Users', 'Friends', 'Boths', 'MomentPermision'] as const

const VISIBLE_IN_TIMELINE = `(uid = ? OR uid IN (SELECT id FROM Friends UNION SELECT id FROM Boths))
  AND uid NOT IN (SELECT targetId FROM MomentPermision WHERE type = 1) AND uid NOT ${IN_LIST}`

function createRangeClause({ uid, after, last }: MomentRange, { userId }: Database): { sql: string, values: SqlValue[] } {
  const blocked = [...getItemOwnedBy('blacklist', userId) ?? [], ...getItemOwnedBy('blacklistedList', userId) ?? []]
  return {
    sql: [
      uid === undefined ? VISIBLE_IN_TIMELINE : 'uid = ?',
      ...after ? ['(createTime, id) < (?, ?)'] : [],
      ...last ? ['(createTime, id) >= (?, ?)'] : [],
    ].join(' AND '),
    values: [
      ...uid === undefined ? [userId, toJsonList(blocked)] : [uid],
      ...[after, last].flatMap(position => position ? [position.createTime, position.id] : []),
    ],
  }
}

async function withComments(moments: MomentRow[], db: Database): Promise<StoredMoment[]> {
  const comments = await db.all<CommentRow>(`SELECT * FROM Comments WHERE momentId ${IN_LIST} ORDER BY id`, [toJsonList(moments.map(({ id }) => id))])
  return moments.map(moment => ({ ...moment, commentList: comments.filter(({ momentId }) => momentId === moment.id) }))
}

/** The stored moments of a range with their comments, newest first */
export async function getFzList(range: MomentRange = {}, limit = -1, db = database()): Promise<StoredMoment[]> {
  const { sql, values } = createRangeClause(range, db)
  return withComments(await db.all(`SELECT * FROM Moments WHERE ${sql} ORDER BY createTime DESC, id DESC LIMIT ?`, [...values, limit]), db)
}

export async function findMomentIds(range: MomentRange, db = database()): Promise<number[]> {
  const { sql, values } = createRangeClause(range, db)
  return (await db.all<{ id: number }>(`SELECT id FROM Moments WHERE ${sql}`, values)).map(({ id }) => id)
}

export async function findMoment(id: Id, db = database()): Promise<StoredMoment | undefined> {
  const moment = await selectFirst(MomentTable, { id }, db)
  return moment && (await withComments([moment], db))[0]
}

export const findMomentComment = (id: Id, db = database()): Promise<CommentRow | undefined> => selectFirst(CommentTable, { id }, db)

/** Converts a moment to a row. Its location is stored in `metadata`, because the table has no columns for it. */
function toMomentRow({ commentList: _, lng, lat, address, addressName, ...moment }: MomentPost): RowInput<typeof MomentTable> {
  const location = addressName || address ? { lng, lat, address, addressName } : {}
  return { ...moment, metadata: JSON.stringify({ ...tryParseJson(moment.metadata), location }) }
}

/** The moments stored before a request to the server, and the ids of those that its response shows to be deleted */
export interface PreviousMoments {
  stored: StoredMoment[]
  deleted: Id[]
}

interface Row { id: number }
const commentsOf = <Entry extends Row>(moments: { commentList?: Entry[] }[]) => moments.flatMap(({ commentList = [] }) => commentList)

function missingIds(before: Row[], now: Row[]): Set<number> {
  const remainingIds = new Set(now.map(({ id }) => id))
  return new Set(before.map(({ id }) => id).filter(id => !remainingIds.has(id)))
}

/**
 * Saves moments from the server and deletes those that no longer exist there. Doesn't restore moments and comments that
 * were deleted here during the request.
 */
export async function insertFzList(moments: MomentPost[], { stored, deleted }: PreviousMoments = { stored: [], deleted: [] }, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const remaining = await withComments(await select(MomentTable, { id: { in: stored.map(({ id }) => id) } }, tx), tx)
    const deletedHere = missingIds(stored, remaining)
    const commentsDeletedHere = missingIds(commentsOf(stored), commentsOf(remaining).filter(({ deleted }) => !deleted))
    const momentsWithComments = new Set(moments.filter(({ commentList }) => commentList).map(({ id }) => id))
    const deletedComments = missingIds(commentsOf(stored.filter(({ id }) => momentsWithComments.has(id))), commentsOf(moments))

    await remove(MomentTable, { id: { in: deleted } }, tx)
    await remove(CommentTable, { id: { in: [...deletedComments] } }, tx)
    const remainingMoments = moments.filter(({ id }) => !deletedHere.has(id))
    await insert(MomentTable, remainingMoments.map(toMomentRow), tx)
    await insertComment(commentsOf(remainingMoments).filter(({ id }) => !commentsDeletedHere.has(id)), tx)
  })
}

export async function insertComment(comments: (NewComment | MomentComment)[], db = database()): Promise<void> {
  await insert(CommentTable, comments.map(comment => ({ ...comment, deleted: comment.deleted === true || comment.deleted === 1 })), db)
}

export async function deleteComment(id: Id, db = database()): Promise<void> {
  await remove(CommentTable, { id }, db)
}

/** Marks a comment as deleted but keeps it, because it has replies. */
export async function updateComment(id: Id, db = database()): Promise<void> {
  await update(CommentTable, { id }, { deleted: 1 }, db)
}

/** Deletes a comment or like with its notices. A comment with replies is only marked as deleted. */
export async function deleteCommentOrLike(id: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const hasReplies = await selectFirst(CommentTable, { parentId: id }, tx)
    await (hasReplies ? updateComment(id, tx) : deleteComment(id, tx))
    await deleteMomentRecords(id, tx)
  })
}

export async function deleteMoment(id: Id, db = database()): Promise<void> {
  await remove(MomentTable, { id }, db)
}

/**
 * Deletes the moments and comments of an author whom the user has blocked, or who has blocked the user, and removes the
 * author's posts from open lists.
 */
export async function deleteMomentsAfterBlocking(uid: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MomentTable, { uid }, tx)
    await remove(CommentTable, { uid }, tx)
  })
  emitAppEvent('authorBlocked', Number(uid))
}

/**
 * Saves notices of events in the friend circle, such as new moments and deleted comments. Those saved by an earlier
 * attempt to handle the event stay read.
 */
export async function insertMomentRecords(notices: (SocketPacket & { isMe?: number, uid?: Id })[], db = database()): Promise<void> {
  await insertMissingRows(MomentRecordTable, notices, db)
}

export function findMomentRecords(where: Where<typeof MomentRecordTable> = {}, db = database()): Promise<MomentRecordRow[]> {
  return select(MomentRecordTable, where, db)
}

export async function updateMomentRecords(ids: Id[], changed: UpdateValues<typeof MomentRecordTable> = { unread: 0 }, db = database()): Promise<void> {
  await update(MomentRecordTable, { id: { in: ids } }, changed, db)
}

/**
 * How an event in the friend circle concerns the user, as stored in `isMe`. `none`: not at all, such as a new moment;
 * `reaction`: a comment or like for the user; `other`: in another way, such as a deleted comment
 */
export const MOMENT_RELEVANCE = { none: 0, reaction: 1, other: 2 } as const

/**
 * The value of `unread` for notices whose number the user has seen in the friend circle, which clears the badge, but
 * which the user hasn't read yet
 */
export const NOTICE_SEEN = 2

export function findUnreadMomentNotices(db = database()): Promise<MomentRecordRow[]> {
  return findMomentRecords({ unread: { in: [1, NOTICE_SEEN] }, isMe: MOMENT_RELEVANCE.reaction }, db)
}

/** Deletes the notices about a deleted comment or like. */
export async function deleteMomentRecords(commentId: Id, db = database()): Promise<void> {
  await remove(MomentRecordTable, { content: String(commentId), action: ACTION.momentAnswered }, db)
}
