import type { Database } from '../engine'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { openDatabase } from '../connection'
import { fileOf } from '../engine'
import { openSqlite } from './sqlite'

const engine = sqlite3InitModule()

/** For tests: files live as long as the process. */
export async function open(userId: number, aside = 0): Promise<Database> {
  const sqlite3 = await engine
  const file = openSqlite(sqlite3, new sqlite3.oo1.DB(`/xxx_${fileOf(userId, aside)}.db`, 'c'))
  const control = (sql: string) => async () => file.batch([{ sql }], false)
  return openDatabase(userId, {
    all: async <Row>(sql: string, values: (string | number | null)[]) => file.all(sql, values) as Row[],
    batch: async (statements, alone) => file.batch(statements, alone),
    begin: control('BEGIN IMMEDIATE'),
    commit: control('COMMIT'),
    rollback: control('ROLLBACK'),
    close: async () => file.close(),
  })
}
