/*
 * Runs SQLite inside the process and offers it as a driver or as a complete database. All files
 * share one engine, which starts loading on import, so a name that is opened again after closing
 * still has its tables. The runner itself is synchronous; the async wrappers turn what it throws
 * into rejections, as callers of a driver expect.
 */
import type { Database, Driver } from '../database'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { createDatabaseFromDriver } from '../connection'
import { fileNameOf } from '../database'
import { createStatementRunner } from './sqlite'

const engine = sqlite3InitModule()

/** Opens a file in memory with real SQLite. The file is kept until the process ends. */
export async function openMemoryFile(name: string): Promise<Driver> {
  const sqlite3 = await engine
  const file = createStatementRunner(sqlite3, new sqlite3.oo1.DB(`/xxx_${name}.db`, 'c'))
  const control = (sql: string) => async () => file.batch([{ sql }], false)
  return {
    all: async <Row>(sql: string, values: (string | number | null)[]) => file.all(sql, values) as Row[],
    batch: async (statements, needsTransaction) => file.batch(statements, needsTransaction),
    begin: control('BEGIN IMMEDIATE'),
    commit: control('COMMIT'),
    rollback: control('ROLLBACK'),
    close: async () => file.close(),
  }
}

/** Opens an in-memory database for tests. */
export async function openMemoryDatabase(userId: number, fileIndex = 0): Promise<Database> {
  return createDatabaseFromDriver(userId, await openMemoryFile(fileNameOf(userId, fileIndex)))
}
