/*
 * Keeps the official accounts the user follows: reads them by id or name, and adds, changes or
 * deletes their rows. Each function takes the current database by default.
 */
import type { OfficialRow } from './types'
import type { OfficialRecord } from '@/api/account'
import type { Id } from '@/common/ids'
import type { Changed } from '@/db/records'
import { containing, CONTAINS } from '@/db/conditions'
import { OfficialMenuTable, OfficialTable } from '@/db/contactTables'
import { insert, remove, select, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'

export function findOfficial(id: Id, db = database()): Promise<OfficialRow | undefined> {
  return selectFirst(OfficialTable, { id }, db)
}

/**
 * An empty keyword lists the rows whose `remove` is 0; a name search doesn't test that column.
 */
export function findOfficials(keyword = '', db = database()): Promise<OfficialRow[]> {
  return keyword ? db.all(`SELECT * FROM Officials WHERE name ${CONTAINS}`, [containing(keyword)]) : select(OfficialTable, { remove: 0 }, db)
}

/** Follows an account. */
export async function insertMicro({ menuList = [], ...official }: OfficialRecord, db = database()): Promise<void> {
  // One transaction for both tables, so that a failed menu insert doesn't leave the account stored
  // without its menu.
  await db.transaction(async (tx) => {
    // These two values come after the spread, so they win over any in `official`.
    await insert(OfficialTable, [{ ...official, remove: 0, disturb: 0 }], tx)
    await insert(OfficialMenuTable, menuList, tx)
  })
}

export async function editMicro(id: Id, changed: Changed<typeof OfficialTable>, db = database()): Promise<void> {
  await update(OfficialTable, { id }, changed, db)
}

export async function unfollowMicro(id: Id, db = database()): Promise<void> {
  await remove(OfficialTable, { id }, db)
}
