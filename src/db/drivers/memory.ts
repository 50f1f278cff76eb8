import type { Database } from '../database'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { createDatabaseFromDriver } from '../connection'
import { fileNameOf } from '../database'
import { createStatementRunner } from './sqlite'

const engine = sqlite3InitModule()

/** Opens an in-memory database for tests. It is kept until the process ends. */
export async function openMemoryDatabase(userId: number, fileIndex = 0): Promise<Database> {
  const sqlite3 = await engine
  const file = createStatementRunner(sqlite3, new sqlite3.oo1.DB(`/xxx_${fileNameOf(userId, fileIndex)}.db`, 'c'))
  const control = (sql: string) => async () => file.batch([{ sql }], false)
  return createDatabaseFromDriver(userId, {
    all: async <Row>(sql: string, values: (string | number | null)[]) => file.all(sql, values) as Row[],
    batch: async (statements, needsTransaction) => file.batch(statements, needsTransaction),
    begin: control('BEGIN IMMEDIATE'),
    commit: control('COMMIT'),
    rollback: control('ROLLBACK'),
    close: async () => file.close(),
  })
}
