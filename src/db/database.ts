export type SqlValue = string | number | null

export interface Statement {
  sql: string
  values?: SqlValue[]
  /** Runs the statement once for each list of values. */
  rows?: SqlValue[][]
}

export interface Changes {
  /** The number of inserted, changed or deleted rows */
  changes: number
  /** The id of the last inserted row */
  lastId: number
}

/** A user's open database. Statements run in the order of the calls. */
export interface Database {
  readonly userId: number
  /** After closing, all calls reject with `DatabaseClosed`. */
  readonly closed: boolean
  run(sql: string, values?: SqlValue[]): Promise<Changes>
  all<Row>(sql: string, values?: SqlValue[]): Promise<Row[]>
  /** Runs several statements in one transaction. */
  batch(statements: Statement[]): Promise<Changes>
  /**
   * Runs `work` in a transaction. Use only `tx` inside: calls to the database itself would wait for the end of the
   * transaction forever.
   */
  transaction<T>(work: (tx: Database) => Promise<T>): Promise<T>
  /** Finishes running statements, then closes the database. */
  close(): Promise<void>
}

/** The database was closed because the user has signed out. */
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

/** Converts errors of SQLite and the plug-in, which can be distinguished only by their messages. */
export function toDatabaseError(error: unknown): unknown {
  const text = String(error)
  if (error instanceof DatabaseFull || error instanceof DatabaseDamaged)
    return error
  if (/disk is full|SQLITE_FULL|QuotaExceeded/.test(text))
    return new DatabaseFull(text)
  // "Cannot open the DB" is what iPhones report for a damaged file.
  return /not a database|image is malformed|SQLITE_(?:NOTADB|CORRUPT)|Cannot open the DB/.test(text) ? new DatabaseDamaged(text) : error
}

/**
 * Opens a user's database. `fileIndex` is the number of damaged files that it replaces. With `firstPage`, reads a
 * damaged file by replacing its beginning, if the device supports that.
 */
export type OpenDatabase = (userId: number, fileIndex?: number, firstPage?: string) => Promise<Database>

/** The name of a user's database file */
export const fileNameOf = (userId: number, fileIndex: number): string => fileIndex ? `${userId}_${fileIndex}` : String(userId)

/** Access to SQLite on one kind of device. Statements run in the order of the calls. */
export interface Driver {
  all<Row>(sql: string, values: SqlValue[]): Promise<Row[]>
  /** With `alone`, no transaction is open, so the statements run in one of their own. */
  batch(statements: Statement[], alone: boolean): Promise<Changes>
  begin(): Promise<unknown>
  commit(): Promise<unknown>
  rollback(): Promise<unknown>
  close(): Promise<void>
}
