/*
 * Runs SQL synchronously on one open database, for the drivers in the worker, in memory and in the
 * fake plug-in. A statement is prepared or taken from the cache, its values are bound, it is
 * stepped through its rows and then reset. All statements share one buffer for texts, which works
 * because each is reset before the next one is bound. After `close`, the runner can't be used any
 * more.
 */
import type { Database as File, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { SqlValue, Statement, WriteResult } from '../database'

const MAX_CACHED_STATEMENTS = 200
const INITIAL_BUFFER_SIZE = 64 * 1024
/** Tells SQLite not to copy or free bound texts, because the buffer stays valid until the statement is reset. */
const STATIC_BUFFER = 0

export type StatementRunner = ReturnType<typeof createStatementRunner>

/**
 * Creates functions that run statements on an open database. Uses SQLite's low-level functions, which are five to ten
 * times faster than the high-level ones.
 */
export function createStatementRunner({ capi, wasm }: Sqlite3Static, file: File) {
  const engine = wasm.exports
  const cachedStatements = new Map<string, PreparedStatement>()
  const encoder = new TextEncoder()
  const decoder = new TextDecoder()
  let buffer = wasm.alloc(INITIAL_BUFFER_SIZE)
  let size = INITIAL_BUFFER_SIZE

  function prepare(sql: string): PreparedStatement {
    const cached = cachedStatements.get(sql)
    if (cached)
      return cached
    if (cachedStatements.size >= MAX_CACHED_STATEMENTS) {
      // A `Map` keeps the order of insertion, so this is the statement that was prepared first,
      // even if it was used recently.
      const [oldest, statement] = cachedStatements.entries().next().value!
      statement.finalize()
      cachedStatements.delete(oldest)
    }
    const statement = file.prepare(sql)
    cachedStatements.set(sql, statement)
    return statement
  }

  function growBuffer(values: SqlValue[]): void {
    // A UTF-16 code unit takes at most three bytes in UTF-8.
    const needed = values.reduce<number>((sum, value) => sum + (typeof value === 'string' ? value.length * 3 : 0), 0)
    if (needed <= size)
      return
    wasm.dealloc(buffer)
    // A text of 30,000 code units may need 90,000 bytes, more than the initial 65,536, so 180,000
    // are allocated. Nothing is copied, because `bind` fills the buffer from its start.
    size = needed * 2
    buffer = wasm.alloc(size)
  }

  function bind(statement: number, values: SqlValue[]): void {
    growBuffer(values)
    // Must follow `growBuffer`: allocating can enlarge the WebAssembly memory, which makes earlier
    // views of it unusable.
    const bytes = wasm.heap8u().subarray(buffer, buffer + size)
    let used = 0
    values.forEach((value, index) => {
      // SQLite counts parameters from 1.
      const parameterIndex = index + 1
      if (value === null) {
        engine.sqlite3_bind_null(statement, parameterIndex)
      }
      else if (typeof value === 'string') {
        // Texts lie one after the other: 'ab' takes bytes 0 and 1, and the next text starts at 2.
        const { written } = encoder.encodeInto(value, bytes.subarray(used))
        engine.sqlite3_bind_text(statement, parameterIndex, buffer + used, written, STATIC_BUFFER)
        used += written
      }
      else if (Number.isSafeInteger(value)) {
        // 3 is bound as an integer, while 0.5 and 2 ** 60, which is no safe integer, are bound as
        // doubles.
        engine.sqlite3_bind_int64(statement, parameterIndex, BigInt(value))
      }
      else {
        engine.sqlite3_bind_double(statement, parameterIndex, value)
      }
    })
  }

  function readValue(statement: number, column: number): SqlValue {
    switch (engine.sqlite3_column_type(statement, column)) {
      case capi.SQLITE_NULL:
        return null
      case capi.SQLITE_TEXT: {
        const start = engine.sqlite3_column_text(statement, column)
        // Decoded at once, because SQLite's pointer is valid only until the next step or reset.
        return decoder.decode(wasm.heap8u().subarray(start, start + engine.sqlite3_column_bytes(statement, column)))
      }
      default:
        // Integers are read as doubles, too, which are exact up to 2 ** 53.
        return engine.sqlite3_column_double(statement, column)
    }
  }

  /** Runs a statement and calls `onRow` for each row. */
  function step(sql: string, statement: number, onRow?: () => void): void {
    let result = engine.sqlite3_step(statement)
    while (result === capi.SQLITE_ROW) {
      onRow?.()
      result = engine.sqlite3_step(statement)
    }
    if (result !== capi.SQLITE_DONE)
      throw new Error(`${capi.sqlite3_errmsg(file.pointer!)}: ${sql}`)
  }

  /**
   * Throws if the number of values is wrong, because missing ones would keep their values from the last run. Returns
   * the pointer to the statement.
   */
  function ensureValueCount(prepared: PreparedStatement, sql: string, values: SqlValue[]): number {
    if (prepared.parameterCount !== values.length)
      throw new Error(`${values.length} values for ${prepared.parameterCount} places: ${sql}`)
    return prepared.pointer as unknown as number
  }

  // Without `rows`, the statement runs once with `values`; with an empty `rows`, it doesn't run at
  // all.
  function run({ sql, values = [], rows = [values] }: Statement): void {
    if (!rows.length)
      return
    const statement = ensureValueCount(prepare(sql), sql, rows[0])
    try {
      for (const row of rows) {
        bind(statement, row)
        step(sql, statement)
        // SQLite accepts new values only after a reset.
        engine.sqlite3_reset(statement)
      }
    }
    finally {
      // Also needed after an error, because the cached statement would otherwise stay unfinished.
      engine.sqlite3_reset(statement)
    }
  }

  function all(sql: string, values: SqlValue[]): Record<string, SqlValue>[] {
    const prepared = prepare(sql)
    const statement = ensureValueCount(prepared, sql, values)
    const columns = prepared.columnCount ? prepared.getColumnNames() : []
    const rows: Record<string, SqlValue>[] = []
    try {
      bind(statement, values)
      step(sql, statement, () => {
        const row: Record<string, SqlValue> = {}
        // If two columns have the same name, the later one wins.
        columns.forEach((name, column) => row[name] = readValue(statement, column))
        rows.push(row)
      })
    }
    finally {
      engine.sqlite3_reset(statement)
    }
    return rows
  }

  /** Runs statements. With `needsTransaction`, several statements or rows take effect together or not at all. */
  function batch(statements: Statement[], needsTransaction: boolean): WriteResult {
    // A single statement without `rows` is atomic by itself. Two statements, or one with `rows`,
    // get a transaction.
    const opensTransaction = needsTransaction && (statements.length > 1 || !!statements[0]?.rows)
    // The total since the file was opened: 40 before and 43 after the batch make 3 changes.
    const changesBefore = file.changes(true)
    if (opensTransaction)
      run({ sql: 'BEGIN IMMEDIATE' })
    try {
      statements.forEach(run)
      if (opensTransaction)
        run({ sql: 'COMMIT' })
    }
    catch (error) {
      // After some errors SQLite has already ended the transaction. `ROLLBACK` would then fail and
      // hide the real error.
      if (opensTransaction && !capi.sqlite3_get_autocommit(file.pointer!))
        run({ sql: 'ROLLBACK' })
      throw error
    }
    // The id belongs to the connection's last insert, which may be older than this batch.
    return { changes: file.changes(true) - changesBefore, lastId: Number(capi.sqlite3_last_insert_rowid(file.pointer!)) }
  }

  function close(): void {
    // Statements go before the buffer, because their bound texts may still point into it.
    cachedStatements.forEach(statement => statement.finalize())
    cachedStatements.clear()
    wasm.dealloc(buffer)
    file.close()
  }

  return { all, batch, close }
}
