import type { Database as File, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Changes, SqlValue, Statement } from '../engine'

const KEPT_STATEMENTS = 200
const FIRST_BUFFER = 64 * 1024
/** The bytes of a bound text stay where they are until the statement has run. */
const UNTIL_RESET = 0

export type SqliteFile = ReturnType<typeof openSqlite>

/**
 * Runs statements on an open file. Values go in and out through the engine's plain functions:
 * its comfortable ones take five to ten times as long, which is the difference when thousands of messages arrive.
 */
export function openSqlite({ capi, wasm }: Sqlite3Static, file: File) {
  const engine = wasm.exports
  const kept = new Map<string, PreparedStatement>()
  const encoder = new TextEncoder()
  const decoder = new TextDecoder()
  let buffer = wasm.alloc(FIRST_BUFFER)
  let size = FIRST_BUFFER

  function prepare(sql: string): PreparedStatement {
    const known = kept.get(sql)
    if (known)
      return known
    if (kept.size >= KEPT_STATEMENTS) {
      const [oldest, statement] = kept.entries().next().value!
      statement.finalize()
      kept.delete(oldest)
    }
    const statement = file.prepare(sql)
    kept.set(sql, statement)
    return statement
  }

  function makeRoom(values: SqlValue[]): void {
    // A letter takes at most three bytes.
    const needed = values.reduce<number>((sum, value) => sum + (typeof value === 'string' ? value.length * 3 : 0), 0)
    if (needed <= size)
      return
    wasm.dealloc(buffer)
    size = needed * 2
    buffer = wasm.alloc(size)
  }

  function bind(statement: number, values: SqlValue[]): void {
    makeRoom(values)
    const room = wasm.heap8u().subarray(buffer, buffer + size)
    let used = 0
    values.forEach((value, index) => {
      const place = index + 1
      if (value === null) {
        engine.sqlite3_bind_null(statement, place)
      }
      else if (typeof value === 'string') {
        const { written } = encoder.encodeInto(value, room.subarray(used))
        engine.sqlite3_bind_text(statement, place, buffer + used, written, UNTIL_RESET)
        used += written
      }
      else if (Number.isSafeInteger(value)) {
        engine.sqlite3_bind_int64(statement, place, BigInt(value))
      }
      else {
        engine.sqlite3_bind_double(statement, place, value)
      }
    })
  }

  function readValue(statement: number, column: number): SqlValue {
    switch (engine.sqlite3_column_type(statement, column)) {
      case capi.SQLITE_NULL:
        return null
      case capi.SQLITE_TEXT: {
        const start = engine.sqlite3_column_text(statement, column)
        return decoder.decode(wasm.heap8u().subarray(start, start + engine.sqlite3_column_bytes(statement, column)))
      }
      default:
        return engine.sqlite3_column_double(statement, column)
    }
  }

  /** Calls `onRow` for each row that the statement gives. */
  function step(sql: string, statement: number, onRow?: () => void): void {
    let result = engine.sqlite3_step(statement)
    while (result === capi.SQLITE_ROW) {
      onRow?.()
      result = engine.sqlite3_step(statement)
    }
    if (result !== capi.SQLITE_DONE)
      throw new Error(`${capi.sqlite3_errmsg(file.pointer!)}: ${sql}`)
  }

  /** Values that aren't bound anew would be those of the last run. */
  function expect(prepared: PreparedStatement, sql: string, values: SqlValue[]): number {
    if (prepared.parameterCount !== values.length)
      throw new Error(`${values.length} values for ${prepared.parameterCount} places: ${sql}`)
    return prepared.pointer as unknown as number
  }

  function run({ sql, values = [], rows = [values] }: Statement): void {
    if (!rows.length)
      return
    const statement = expect(prepare(sql), sql, rows[0])
    try {
      for (const row of rows) {
        bind(statement, row)
        step(sql, statement)
        engine.sqlite3_reset(statement)
      }
    }
    finally {
      engine.sqlite3_reset(statement)
    }
  }

  function all(sql: string, values: SqlValue[]): Record<string, SqlValue>[] {
    const prepared = prepare(sql)
    const statement = expect(prepared, sql, values)
    const columns = prepared.columnCount ? prepared.getColumnNames() : []
    const rows: Record<string, SqlValue>[] = []
    try {
      bind(statement, values)
      step(sql, statement, () => {
        const row: Record<string, SqlValue> = {}
        columns.forEach((name, column) => row[name] = readValue(statement, column))
        rows.push(row)
      })
    }
    finally {
      engine.sqlite3_reset(statement)
    }
    return rows
  }

  /** Several statements or rows outside of a transaction make up one of their own. */
  function batch(statements: Statement[], alone: boolean): Changes {
    const wrapped = alone && (statements.length > 1 || !!statements[0]?.rows)
    const before = file.changes(true)
    if (wrapped)
      run({ sql: 'BEGIN IMMEDIATE' })
    try {
      statements.forEach(run)
      if (wrapped)
        run({ sql: 'COMMIT' })
    }
    catch (error) {
      if (wrapped && !capi.sqlite3_get_autocommit(file.pointer!))
        run({ sql: 'ROLLBACK' })
      throw error
    }
    return { changes: file.changes(true) - before, lastId: Number(capi.sqlite3_last_insert_rowid(file.pointer!)) }
  }

  function close(): void {
    kept.forEach(statement => statement.finalize())
    kept.clear()
    wasm.dealloc(buffer)
    file.close()
  }

  return { all, batch, close }
}
