import type { TableRows } from './accountTables'
import type { NewRow, TableDefinition } from '@/db/definition'
import { getData, getDataSecond } from '@/api/account'
import { clear, insert } from '@/db/records'
import { database } from '@/db/session'
import { getItem, setItem } from '@/store/cache'
import { tablesOf } from './accountTables'
import { get_clientid } from './clientId'

/** Whether this device has the user's contacts */
export const isFilled = (userId: number): boolean => getItem(`${userId}_FILLED`) ?? false

/** Puts the rows in the place of what the tables hold: all of them or none. */
export function refill(tables: TableRows[], db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    for (const [table, rows] of tables) {
      await clear(table, tx)
      await insert(table, rows as NewRow<TableDefinition>[], tx)
    }
  })
}

/** Fetches the account's contacts; a device that doesn't have them yet keeps them. */
export async function loadAccountData(userId: number, quiet = false): Promise<void> {
  const db = database()
  const clientId = await get_clientid()
  const [first, second] = await Promise.all([getData(clientId, quiet), getDataSecond(quiet)])
  if (isFilled(userId))
    return
  await refill(tablesOf({ ...first.data, ...second.data }), db)
  setItem(`${userId}_FILLED`, true)
}
