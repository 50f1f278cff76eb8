import type { OfficialRow } from '../types'
import type { Id } from '@/common/ids'
import type { Changed } from '@/db/records'
import type { OfficialRecord } from '@/wire/account'
import { containing, CONTAINS } from '@/db/conditions'
import { OfficialMenuTable, OfficialTable } from '@/db/contactTables'
import { DisturbTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'

/** `type` of a row of `Disturbs` */
const MUTED_OFFICIAL = 4

export function findOfficial(id: Id, db = database()): Promise<OfficialRow | undefined> {
  return selectFirst(OfficialTable, { id }, db)
}

export function findOfficials(keyword = '', db = database()): Promise<OfficialRow[]> {
  return keyword ? db.all(`SELECT * FROM Officials WHERE name ${CONTAINS}`, [containing(keyword)]) : select(OfficialTable, { remove: 0 }, db)
}

/** Follows an account. Who comes back to a muted one finds it muted. */
export async function insertMicro({ menuList = [], ...official }: OfficialRecord, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const muted = await selectFirst(DisturbTable, { type: MUTED_OFFICIAL, targetId: official.id }, tx)
    await insert(OfficialTable, [{ ...official, remove: 0, disturb: muted ? 1 : 0 }], tx)
    await insert(OfficialMenuTable, menuList, tx)
  })
}

export async function editMicro(id: Id, changed: Changed<typeof OfficialTable>, db = database()): Promise<void> {
  await update(OfficialTable, { id }, changed, db)
}

export async function unfollowMicro(id: Id, db = database()): Promise<void> {
  await remove(OfficialTable, { id }, db)
}
