import type { SqlValue } from '../database'
import type { StatementRunner } from './sqlite'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expect, it, vi } from 'vitest'
import { driverTests } from './driverTests'
import { deleteDatabaseFile, openDatabaseFile } from './phone'
import { createStatementRunner } from './sqlite'

interface Call {
  database: string
  statement: string
  values: SqlValue[]
  set: { statement: string, values: SqlValue[] }[]
  transaction: boolean
}

/** Operations that the fake phone rejects once */
const refused = vi.hoisted(() => new Set<'open' | 'delete'>())

/** Simulates the native side of the plug-in: one connection per name, one transaction at a time. */
vi.mock('@capacitor-community/sqlite', async original => ({
  ...await original<object>(),
  CapacitorSQLite: await createFakePlugin(),
}))

async function createFakePlugin() {
  const sqlite3 = await sqlite3InitModule()
  const files = new Map<string, StatementRunner | undefined>()
  const run = ({ database, set, transaction }: Pick<Call, 'database' | 'set' | 'transaction'>) =>
    ({ changes: { ...files.get(database)!.batch(set.map(({ statement, values }) => ({ sql: statement, values })), transaction), values: [] } })
  const control = (sql: string) => async ({ database }: Call) => run({ database, set: [{ statement: sql, values: [] }], transaction: false })

  return {
    checkConnectionsConsistency: async ({ dbNames }: { dbNames: string[] }) => ({ result: dbNames.length === files.size }),
    async createConnection({ database }: Call) {
      if (files.has(database))
        throw new Error(`Connection ${database} already exists`)
      files.set(database, undefined)
    },
    async open({ database }: Call) {
      if (refused.delete('open'))
        throw new Error('Error in creating the database')
      files.set(database, createStatementRunner(sqlite3, new sqlite3.oo1.DB(`/${database}SQLite.db`, 'c')))
    },
    async closeConnection({ database }: Call) {
      files.get(database)?.close()
      files.delete(database)
    },
    async deleteDatabase({ database }: Call) {
      if (refused.delete('delete'))
        throw new Error('Failed in deleteDB')
      const file = files.get(database)!
      file.all(`SELECT name FROM sqlite_master WHERE type = 'table'`, []).forEach(({ name }) => file.batch([{ sql: `DROP TABLE ${name}` }], false))
    },
    query: async ({ database, statement, values }: Call) => ({ values: files.get(database)!.all(statement, values) }),
    run: async ({ database, statement, values, transaction }: Call) => run({ database, set: [{ statement, values }], transaction }),
    executeSet: async (call: Call) => run(call),
    beginTransaction: control('BEGIN'),
    commitTransaction: control('COMMIT'),
    rollbackTransaction: control('ROLLBACK'),
  }
}

it.each(Object.entries(driverTests))('%s', (_, holds) => holds(openDatabaseFile))

it('opens and deletes a database after a failed attempt', async () => {
  refused.add('open')
  await expect(openDatabaseFile(910)).rejects.toThrow('creating')
  const database = await openDatabaseFile(910)
  await database.run('CREATE TABLE Kept (id INTEGER)')
  await database.close()
  refused.add('delete')
  await expect(deleteDatabaseFile(910)).rejects.toThrow('deleteDB')
  await deleteDatabaseFile(910)
  const again = await openDatabaseFile(910)
  expect(await again.all('SELECT name FROM sqlite_master')).toEqual([])
  await again.close()
})
