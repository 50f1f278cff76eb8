/*
 * Checks how a database gets the current tables, using in-memory databases: one filled with the
 * first version's SQL, the others empty. The first test brings both kinds to the same state and
 * compares their schemas, then the old file's rows before and after. The second passes made-up
 * steps to `prepareTables`, and its calls can't be reordered, because they build on the count
 * stored in the file.
 */
import type { Database } from '../database'
import { expect, it } from 'vitest'
import { openMemoryDatabase } from '../drivers/memory'
import { prepareTables } from './prepareTables'
import { createFirstVersionFile } from './testing'

const ROWS = ['Groups', 'Members', 'Replys', 'Messages', 'Chatappendixs', 'Disturbs', 'Users', 'Friends', 'Inbox']
const rowsOf = (db: Database) => Promise.all(ROWS.map(table => db.all<Record<string, unknown>>(`SELECT * FROM ${table}`)))

/** The table definitions of a file, regardless of the column order */
async function tablesOf(db: Database) {
  // SQLite's automatic indexes have NULL as `sql`, for which the comparison is never true, so they
  // are left out.
  const made = await db.all<{ name: string, type: string, sql: string }>(`SELECT name, type, sql FROM sqlite_master WHERE sql <> '' ORDER BY name`)
  return Promise.all(made.map(async ({ name, type, sql }) => type === 'index'
    ? sql
    : { name, columns: (await db.all<object>(`SELECT name, type, "notnull", dflt_value, pk FROM pragma_table_info(?) ORDER BY name`, [name])) }))
}

it('migrates existing files to the current tables without losing data', async () => {
  const [db, fresh] = [await createFirstVersionFile(951), await openMemoryDatabase(952)]
  const before = await rowsOf(db)
  expect(await prepareTables(db)).toBe(false)
  expect(await prepareTables(fresh)).toBe(true)
  // This check fails if a table was changed without a migration, which existing database files need.
  expect(await tablesOf(db)).toEqual(await tablesOf(fresh))
  const after = await rowsOf(db)
  // Migrations may add columns, which `toMatchObject` ignores, but a missing row or a changed
  // value fails.
  before.forEach((rows, table) => expect(after[table]).toMatchObject(rows))
})

it('applies each migration once, in order, in one transaction', async () => {
  const db = await createFirstVersionFile(953)
  const steps = [
    ['ALTER TABLE Messages ADD COLUMN edited INTEGER NOT NULL DEFAULT 0', 'UPDATE Messages SET edited = 1 WHERE messageId = 1'],
    ['ALTER TABLE Messages RENAME COLUMN edited TO changed'],
  ]
  await expect(prepareTables(db, [...steps, ['UPDATE Nowhere SET id = 1']])).rejects.toThrow('Nowhere')
  await expect(db.all('SELECT edited FROM Messages')).rejects.toThrow('edited')

  // The count becomes 1 here and 2 with the next call, which runs only the rename. The third call
  // finds nothing pending.
  await prepareTables(db, steps.slice(0, 1))
  await prepareTables(db, steps)
  await prepareTables(db, steps)
  // An older app leaves a newer file as it is.
  await prepareTables(db, [])
  await prepareTables(db, steps)
  expect(await db.all('SELECT messageId FROM Messages WHERE changed = 1')).toEqual([{ messageId: 1 }])

  // A new file starts with the current tables.
  const fresh = await openMemoryDatabase(954)
  // This skips both steps but stores the count 2, so the next call, for which the file isn't new,
  // has none pending either.
  await prepareTables(fresh, steps)
  await prepareTables(fresh, steps)
})
