/*
 * Reads and writes the official accounts in the local database. Following an account saves its row
 * together with its menus, and unfollowing deletes that row. Whether an account is muted is also
 * recorded in a separate table, so the setting can be restored when the account is saved again.
 */
import type { OfficialRow } from '../types'
import type { Id } from '@/common/ids'
import type { UpdateValues } from '@/db/queries'
import type { OfficialRecord } from '@/wire/account'
import { CONTAINS, createLikePattern } from '@/db/conditions'
import { OfficialMenuTable, OfficialTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { DisturbTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/queries'

/** The `type` of official accounts in `Disturbs`, the table of muted chats */
const MUTED_OFFICIAL = 4

export function findOfficial(id: Id, db = database()): Promise<OfficialRow | undefined> {
  return selectFirst(OfficialTable, { id }, db)
}

/**
 * With a keyword, `remove` isn't checked; without one, only rows with `remove` 0 are returned.
 */
export function findOfficials(keyword = '', db = database()): Promise<OfficialRow[]> {
  return keyword ? db.all(`SELECT * FROM Officials WHERE name ${CONTAINS}`, [createLikePattern(keyword)]) : select(OfficialTable, { remove: 0 }, db)
}

/** Saves an official account that the user follows. If the account was muted before, it stays muted. */
export async function insertMicro({ menuList = [], ...official }: OfficialRecord, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const muted = await selectFirst(DisturbTable, { type: MUTED_OFFICIAL, targetId: official.id }, tx)
    await insert(OfficialTable, [{ ...official, remove: 0, disturb: muted ? 1 : 0 }], tx)
    await insert(OfficialMenuTable, menuList, tx)
  })
}

export async function editMicro(id: Id, changed: UpdateValues<typeof OfficialTable>, db = database()): Promise<void> {
  await update(OfficialTable, { id }, changed, db)
}

/**
 * Leaves the entry in `Disturbs` alone, which `insertMicro` reads to restore the muting after a
 * new follow.
 */
export async function unfollowMicro(id: Id, db = database()): Promise<void> {
  await remove(OfficialTable, { id }, db)
}
