import type { EmoticonItemRow, EmoticonRow } from './types'
import type { Id } from '@/common/ids'
import type { EmoticonItemRecord, EmoticonPackage } from '@/wire/account'
import { EmoticonItemTable, EmoticonTable } from '@/db/contactTables'
import { insert, select } from '@/db/records'
import { database } from '@/db/session'

/** The packs that the user subscribed to */
export function emoticonNet(db = database()): Promise<EmoticonRow[]> {
  return select(EmoticonTable, {}, db)
}

export function emoticonItemNet(emoticonId: Id, db = database()): Promise<EmoticonItemRow[]> {
  return select(EmoticonItemTable, { emoticonId }, db)
}

/** The packs whose pictures haven't come yet */
export async function emptyPacks(db = database()): Promise<number[]> {
  const rows = await db.all<{ id: number }>('SELECT id FROM Emoticons WHERE id NOT IN (SELECT emoticonId FROM EmoticonItems)')
  return rows.map(({ id }) => id)
}

export async function insertEmoticonItem(items: EmoticonItemRecord[], db = database()): Promise<void> {
  await insert(EmoticonItemTable, items, db)
}

/** Keeps a pack with its pictures. */
export async function subscribeToemoticon({ itemList = [], ...pack }: EmoticonPackage, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await insert(EmoticonTable, [{ ...pack, remove: 0 }], tx)
    await insert(EmoticonItemTable, itemList, tx)
  })
}
