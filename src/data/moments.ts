import type { CommentRow, MomentRecordRow, MomentRow } from './types'
import type { Id } from '@/common/ids'
import type { Where } from '@/db/conditions'
import type { NewRow } from '@/db/definition'
import type { Database, SqlValue } from '@/db/engine'
import type { Changed } from '@/db/records'
import type { MomentComment, MomentPost } from '@/wire/moment'
import type { SocketPacket } from '@/wire/packet'
import { readJson } from '@/common/json'
import { IN_LIST, list } from '@/db/conditions'
import { CommentTable, MomentRecordTable, MomentTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { getOwned } from '@/store/cache'
import { ACTION } from '@/wire/packets'

declare module '@/frame/news' {
  interface News {
    /** Nothing that this one posts is shown any more. */
    authorShutOut: number
  }
}

type NewComment = NewRow<typeof CommentTable>

/** A moment's place in time; the newest comes first. */
export type Mark = Pick<MomentRow, 'createTime' | 'id'>

/** Moments that follow each other, of one author or of everybody whom the user wants to read */
export interface Stretch {
  uid?: number
  /** It begins behind this one; without it with the newest. */
  behind?: Mark
  /** It ends with this one; without it with the oldest. */
  last?: Mark
}

export type StoredMoment = MomentRow & { commentList: CommentRow[] }

/** What lists of moments are made of */
export const MOMENT_TABLES = ['Moments', 'Comments', 'Users', 'Friends', 'Boths', 'MomentPermision'] as const

const OWN_OR_OF_FRIENDS = `(uid = ? OR uid IN (SELECT id FROM Friends UNION SELECT id FROM Boths))
  AND uid NOT IN (SELECT targetId FROM MomentPermision WHERE type = 1) AND uid NOT ${IN_LIST}`

function within({ uid, behind, last }: Stretch, { userId }: Database): { sql: string, values: SqlValue[] } {
  const apart = [...getOwned('blacklist', userId) ?? [], ...getOwned('blacklistedList', userId) ?? []]
  return {
    sql: [
      uid === undefined ? OWN_OR_OF_FRIENDS : 'uid = ?',
      ...behind ? ['(createTime, id) < (?, ?)'] : [],
      ...last ? ['(createTime, id) >= (?, ?)'] : [],
    ].join(' AND '),
    values: [
      ...uid === undefined ? [userId, list(apart)] : [uid],
      ...[behind, last].flatMap(mark => mark ? [mark.createTime, mark.id] : []),
    ],
  }
}

async function withComments(moments: MomentRow[], db: Database): Promise<StoredMoment[]> {
  const comments = await db.all<CommentRow>(`SELECT * FROM Comments WHERE momentId ${IN_LIST} ORDER BY id`, [list(moments.map(({ id }) => id))])
  return moments.map(moment => ({ ...moment, commentList: comments.filter(({ momentId }) => momentId === moment.id) }))
}

/** The moments of a stretch that this device has seen, newest first, with what stands under them */
export async function getFzList(stretch: Stretch = {}, most = -1, db = database()): Promise<StoredMoment[]> {
  const { sql, values } = within(stretch, db)
  return withComments(await db.all(`SELECT * FROM Moments WHERE ${sql} ORDER BY createTime DESC, id DESC LIMIT ?`, [...values, most]), db)
}

export async function findMoment(id: Id, db = database()): Promise<StoredMoment | undefined> {
  const moment = await selectFirst(MomentTable, { id }, db)
  return moment && (await withComments([moment], db))[0]
}

export const findEntry = (id: Id, db = database()): Promise<CommentRow | undefined> => selectFirst(CommentTable, { id }, db)

/** The place has no columns of its own: it stands among what is known of the moment's making. */
function rowOf({ commentList: _, lng, lat, address, addressName, ...moment }: MomentPost): NewRow<typeof MomentTable> {
  const location = addressName || address ? { lng, lat, address, addressName } : {}
  return { ...moment, metadata: JSON.stringify({ ...readJson(moment.metadata), location }) }
}

/** What stood here when the server was asked, and those of its moments that the server no longer has */
export interface Before {
  known: StoredMoment[]
  gone: Id[]
}

interface Row { id: number }
const entriesIn = <Entry extends Row>(moments: { commentList?: Entry[] }[]) => moments.flatMap(({ commentList = [] }) => commentList)

function missing(before: Row[], now: Row[]): Set<number> {
  const left = new Set(now.map(({ id }) => id))
  return new Set(before.map(({ id }) => id).filter(id => !left.has(id)))
}

/** Takes over what the server says, and drops what it no longer has. What was taken away here since it was asked stays away. */
export async function insertFzList(moments: MomentPost[], { known, gone }: Before = { known: [], gone: [] }, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const left = await withComments(await select(MomentTable, { id: { in: known.map(({ id }) => id) } }, tx), tx)
    const taken = missing(known, left)
    const takenEntries = missing(entriesIn(known), entriesIn(left).filter(({ deleted }) => !deleted))
    const answered = new Set(moments.filter(({ commentList }) => commentList).map(({ id }) => id))
    const unsaid = missing(entriesIn(known.filter(({ id }) => answered.has(id))), entriesIn(moments))

    await remove(MomentTable, { id: { in: gone } }, tx)
    await remove(CommentTable, { id: { in: [...unsaid] } }, tx)
    const come = moments.filter(({ id }) => !taken.has(id))
    await insert(MomentTable, come.map(rowOf), tx)
    await insertComment(entriesIn(come).filter(({ id }) => !takenEntries.has(id)), tx)
  })
}

export async function insertComment(comments: (NewComment | MomentComment)[], db = database()): Promise<void> {
  await insert(CommentTable, comments.map(comment => ({ ...comment, deleted: comment.deleted === true || comment.deleted === 1 })), db)
}

export async function deleteComment(id: Id, db = database()): Promise<void> {
  await remove(CommentTable, { id }, db)
}

/** Marks a comment as deleted; it stays because others have replied to it. */
export async function updateComment(id: Id, db = database()): Promise<void> {
  await update(CommentTable, { id }, { deleted: 1 }, db)
}

/** An entry was taken back: it keeps its place while replies refer to it. Nothing tells of it any more. */
export async function takeEntryBack(id: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const answered = await selectFirst(CommentTable, { parentId: id }, tx)
    await (answered ? updateComment(id, tx) : deleteComment(id, tx))
    await deleteMomentRecords(id, tx)
  })
}

export async function deleteMoment(id: Id, db = database()): Promise<void> {
  await remove(MomentTable, { id }, db)
}

/** Two who have shut each other out read nothing more of one another. */
export async function forgetAuthor(uid: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MomentTable, { uid }, tx)
    await remove(CommentTable, { uid }, tx)
  })
  raise('authorShutOut', Number(uid))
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

/** A notice counts as new until its user has been to the friend circle, and stays there until it is read. */
export const KNOWN = 2

export function findUnreadNotices(db = database()): Promise<MomentRecordRow[]> {
  return findMomentRecords({ unread: { in: [1, KNOWN] }, isMe: 1 }, db)
}

/** The comment or like that these notices tell of is gone. */
export async function deleteMomentRecords(commentId: Id, db = database()): Promise<void> {
  await remove(MomentRecordTable, { content: String(commentId), action: ACTION.momentAnswered }, db)
}
