import type { FriendRequestRow } from '../types'
import type { Id } from '@/common/ids'
import type { UpdateValues } from '@/db/queries'
import { database } from '@/db/currentDatabase'
import { NewTable } from '@/db/messageTables'
import { insert, select, update } from '@/db/queries'

/** All friend requests, or only unread or read ones */
export function findApply(unread?: 0 | 1, db = database()): Promise<FriendRequestRow[]> {
  return select(NewTable, unread === undefined ? {} : { unread }, db)
}

/** Saves a received friend request as unread. It replaces an earlier one of the same user. */
export async function insertApply(id: Id, name: string, time: Id, db = database()): Promise<void> {
  await insert(NewTable, [{ id, name, unread: 1, status: 0, createtime: time, updatetime: time }], db)
}

export async function setApplyUnread(db = database()): Promise<void> {
  await update(NewTable, { unread: 1 }, { unread: 0 }, db)
}

export async function editApply(id: Id, changed: UpdateValues<typeof NewTable>, db = database()): Promise<void> {
  await update(NewTable, { id }, changed, db)
}
