/*
 * Stands in for the native side of the plug-in by running its calls on real SQLite in WebAssembly.
 * `createConnection` must come before `open`, as on a phone, and statements then go to the runner
 * stored under the database's name in a shared map. Single statements, sets and transaction
 * control pass through one helper, which nests the result the way the phone driver reads it.
 */
import type { SqlValue } from '../database'
import type { StatementRunner } from './sqlite'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { createStatementRunner } from './sqlite'

interface Call {
  database: string
  statement: string
  values: SqlValue[]
  set: { statement: string, values: SqlValue[] }[]
  transaction: boolean
}

/**
 * Creates a fake of the SQLite plug-in's native side, for tests: one connection per name, one transaction at a time.
 * Like on phones, connections stay open when the page reloads. The databases are in memory; `prefix` tells apart those
 * of several phones.
 */
export async function createFakeSqlitePlugin(prefix = '') {
  const sqlite3 = await sqlite3InitModule()
  // A name with `undefined` is a connection that was created but not opened yet.
  const connections = new Map<string, StatementRunner | undefined>()
  const run = ({ database, set, transaction }: Pick<Call, 'database' | 'set' | 'transaction'>) =>
    ({ changes: { ...connections.get(database)!.batch(set.map(({ statement, values }) => ({ sql: statement, values })), transaction), values: [] } })
  const control = (sql: string) => async ({ database }: Call) => run({ database, set: [{ statement: sql, values: [] }], transaction: false })

  return {
    async checkConnectionsConsistency({ dbNames }: { dbNames: string[] }) {
      // After a reload the page knows 0 names while 1 connection may still be here, so all are
      // closed and the page can create them again.
      const result = dbNames.length === connections.size
      if (!result) {
        connections.forEach(connection => connection?.close())
        connections.clear()
      }
      return { result }
    },
    async createConnection({ database }: Call) {
      // Asks for the key, not the value, because a connection that isn't open yet counts, too.
      if (connections.has(database))
        throw new Error(`Connection ${database} already exists`)
      connections.set(database, undefined)
    },
    async open({ database }: Call) {
      connections.set(database, createStatementRunner(sqlite3, new sqlite3.oo1.DB(`/${prefix}${database}SQLite.db`, 'c')))
    },
    async closeConnection({ database }: Call) {
      connections.get(database)?.close()
      connections.delete(database)
    },
    async deleteDatabase({ database }: Call) {
      const connection = connections.get(database)!
      // `all` has read every name and reset its query before the first table is dropped, so no
      // running query blocks the drops.
      connection.all(`SELECT name FROM sqlite_master WHERE type = 'table'`, []).forEach(({ name }) => connection.batch([{ sql: `DROP TABLE ${name}` }], false))
    },
    query: async ({ database, statement, values }: Call) => ({ values: connections.get(database)!.all(statement, values) }),
    // For a set of one statement, `batch` opens no transaction, whatever `transaction` says.
    run: async ({ database, statement, values, transaction }: Call) => run({ database, set: [{ statement, values }], transaction }),
    executeSet: async (call: Call) => run(call),
    beginTransaction: control('BEGIN'),
    commitTransaction: control('COMMIT'),
    rollbackTransaction: control('ROLLBACK'),
  }
}
