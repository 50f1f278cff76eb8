export type SqlValue = string | number | null

export interface Statement {
  sql: string
  values?: SqlValue[]
  /** Runs the statement once for each of these lists of values, instead of with `values`. */
  rows?: SqlValue[][]
}

export interface WriteResult {
  /** The number of inserted, changed or deleted rows */
  changes: number
  /** The id of the last inserted row */
  lastId: number
}

/** A user's open database. Statements run in the order of the calls. */
export interface Database {
  readonly userId: number
  /** Whether the database was closed. Then all calls reject with `DatabaseClosed`. */
  readonly closed: boolean
  run(sql: string, values?: SqlValue[]): Promise<WriteResult>
  all<Row>(sql: string, values?: SqlValue[]): Promise<Row[]>
  /** Runs several statements in one transaction. */
  batch(statements: Statement[]): Promise<WriteResult>
  /**
   * Runs `work` in a transaction. Use only `tx` inside: calls to the database itself would wait for the end of the
   * transaction forever.
   */
  transaction<T>(work: (tx: Database) => Promise<T>): Promise<T>
  /** Finishes running statements, then closes the database. */
  close(): Promise<void>
}

/** The database is closed, usually because the user has signed out, or the transaction has ended. */
export class DatabaseClosed extends Error {
  override name = 'DatabaseClosed'
}

/** The database is open in another tab. */
export class DatabaseBusy extends Error {
  override name = 'DatabaseBusy'
}

/** The device's storage is full. */
export class DatabaseFull extends Error {
  override name = 'DatabaseFull'
}

/** The database file is damaged. */
export class DatabaseDamaged extends Error {
  override name = 'DatabaseDamaged'
}

/** SQLite couldn't be loaded; the database file may be fine. */
export class EngineMissing extends Error {
  override name = 'EngineMissing'
}

/** Converts an error to `DatabaseFull` or `DatabaseDamaged` if its message says so. Returns other errors unchanged. */
export function convertFullOrDamagedError(error: unknown): unknown {
  const text = String(error)
  if (error instanceof DatabaseFull || error instanceof DatabaseDamaged)
    return error
  if (/disk is full|SQLITE_FULL|QuotaExceeded/.test(text))
    return new DatabaseFull(text)
  // "Cannot open the DB" is what iPhones report for a damaged file.
  return /not a database|image is malformed|SQLITE_(?:NOTADB|CORRUPT)|Cannot open the DB/.test(text) ? new DatabaseDamaged(text) : error
}

/**
 * Opens one of a user's database files. `fileIndex` is the number of damaged files that it replaces; 0 for the first
 * file. With `firstPage`, the first page of an intact file in hex, reads a damaged file whose beginning is unreadable,
 * if the device supports that.
 */
export type OpenDatabase = (userId: number, fileIndex?: number, firstPage?: string) => Promise<Database>

/** The name of a user's database file: 12 for user 12, 12_1 once the first file was damaged and replaced */
export const fileNameOf = (userId: number, fileIndex: number): string => fileIndex ? `${userId}_${fileIndex}` : String(userId)

/** Runs statements on an open database file, in the order of the calls. Each platform has its own driver. */
export interface Driver {
  all<Row>(sql: string, values: SqlValue[]): Promise<Row[]>
  /** With `needsTransaction`, no transaction is open yet, so several statements run in one of their own. */
  batch(statements: Statement[], needsTransaction: boolean): Promise<WriteResult>
  begin(): Promise<unknown>
  commit(): Promise<unknown>
  rollback(): Promise<unknown>
  close(): Promise<void>
}
