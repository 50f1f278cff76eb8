import type { NewRow } from '../types'
import type { Id } from '@/common/ids'
import type { Changed } from '@/db/records'
import { NewTable } from '@/db/messageTables'
import { insert, select, update } from '@/db/records'
import { database } from '@/db/session'

/** Friend requests: all, or only those that the user has or hasn't seen */
export function findApply(unread?: 0 | 1, db = database()): Promise<NewRow[]> {
  return select(NewTable, unread === undefined ? {} : { unread }, db)
}

/** A second request of the same person takes the place of the first. */
export async function insertApply(id: Id, name: string, time: Id, db = database()): Promise<void> {
  await insert(NewTable, [{ id, name, unread: 1, status: 0, createtime: time, updatetime: time }], db)
}

export async function setApplyUnread(db = database()): Promise<void> {
  await update(NewTable, { unread: 1 }, { unread: 0 }, db)
}

export async function editApply(id: Id, changed: Changed<typeof NewTable>, db = database()): Promise<void> {
  await update(NewTable, { id }, changed, db)
}
