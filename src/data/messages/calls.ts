import type { CallRow } from '../types'
import type { UpdateValues } from '@/db/queries'
import { database } from '@/db/currentDatabase'
import { CallTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/queries'

/** Saves the record of a group call or meeting and returns its id. */
export async function inserCall(record: Partial<Omit<CallRow, 'id'>>, db = database()): Promise<number> {
  return (await insert(CallTable, [record], db))!
}

export function findCall(id: number, db = database()): Promise<CallRow | undefined> {
  return selectFirst(CallTable, { id }, db)
}

/** Finds the record of a group call or meeting by the tag that identifies it on the server. */
export function findCallRoomTag(tag: string, db = database()): Promise<CallRow | undefined> {
  return selectFirst(CallTable, { extra: tag }, db)
}

export function findCalls(db = database()): Promise<CallRow[]> {
  return select(CallTable, {}, db)
}

export function findCallUnread(db = database()): Promise<CallRow[]> {
  return select(CallTable, { unread: 1 }, db)
}

export async function setCallUnread(db = database()): Promise<void> {
  await update(CallTable, { unread: 1 }, { unread: 0 }, db)
}

export async function updateCall(id: number, changed: UpdateValues<typeof CallTable>, db = database()): Promise<void> {
  await update(CallTable, { id }, changed, db)
}

export async function deleteCallById(id: number, db = database()): Promise<void> {
  await remove(CallTable, { id }, db)
}
