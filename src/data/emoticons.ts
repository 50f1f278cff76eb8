import type { EmoticonItemRow, EmoticonRow } from './types'
import type { Id } from '@/common/ids'
import type { EmoticonItemRecord, EmoticonPackage } from '@/wire/account'
import { EmoticonItemTable, EmoticonTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { insert, select } from '@/db/queries'

/** The emoticon packs that the user has added */
export function emoticonNet(db = database()): Promise<EmoticonRow[]> {
  return select(EmoticonTable, {}, db)
}

export function emoticonItemNet(emoticonId: Id, db = database()): Promise<EmoticonItemRow[]> {
  return select(EmoticonItemTable, { emoticonId }, db)
}

/** Returns the ids of emoticon packs without any stored emoticon, because loading them has failed. */
export async function findUnloadedPackIds(db = database()): Promise<number[]> {
  const rows = await db.all<{ id: number }>('SELECT id FROM Emoticons WHERE id NOT IN (SELECT emoticonId FROM EmoticonItems)')
  return rows.map(({ id }) => id)
}

export async function insertEmoticonItem(items: EmoticonItemRecord[], db = database()): Promise<void> {
  await insert(EmoticonItemTable, items, db)
}

/** Saves an emoticon pack that the user has added, with its emoticons. */
export async function subscribeToemoticon({ itemList = [], ...pack }: EmoticonPackage, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await insert(EmoticonTable, [{ ...pack, remove: 0 }], tx)
    await insert(EmoticonItemTable, itemList, tx)
  })
}
