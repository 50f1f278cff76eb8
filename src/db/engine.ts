export type SqlValue = string | number | null

export interface Statement {
  sql: string
  values?: SqlValue[]
  /** Runs the statement once for each of these lists of values. */
  rows?: SqlValue[][]
}

export interface Changes {
  /** Rows inserted, changed or deleted */
  changes: number
  /** Id of the row that was inserted last */
  lastId: number
}

/** One user's database, from a sign-in to its end. Statements run in the order in which they are given. */
export interface Database {
  readonly userId: number
  /** Whatever is asked of a closed database rejects with `DatabaseClosed`. */
  readonly closed: boolean
  run(sql: string, values?: SqlValue[]): Promise<Changes>
  all<Row>(sql: string, values?: SqlValue[]): Promise<Row[]>
  /** Many statements in one message to the engine; all of them or none. */
  batch(statements: Statement[]): Promise<Changes>
  /**
   * All or nothing, and nothing else gets between. The work must ask only `tx`:
   * whatever it asks of the database itself waits for its end, and it would wait for that forever.
   */
  transaction<T>(work: (tx: Database) => Promise<T>): Promise<T>
  /** Lets what has begun finish. */
  close(): Promise<void>
}

/** The sign-in that the work belongs to has ended. */
export class DatabaseClosed extends Error {
  override name = 'DatabaseClosed'
}

/** Another tab of this browser has the user's database open. */
export class DatabaseBusy extends Error {
  override name = 'DatabaseBusy'
}

/** The device has no room left. */
export class DatabaseFull extends Error {
  override name = 'DatabaseFull'
}

/** The file is no database any more, or parts of it can't be read. */
export class DatabaseDamaged extends Error {
  override name = 'DatabaseDamaged'
}

/** The engine itself couldn't be loaded, which says nothing about the file. */
export class EngineMissing extends Error {
  override name = 'EngineMissing'
}

/** Engines and plug-ins tell of a full disk or a damaged file only in their texts. */
export function namedError(error: unknown): unknown {
  const text = String(error)
  if (error instanceof DatabaseFull || error instanceof DatabaseDamaged)
    return error
  if (/disk is full|SQLITE_FULL|QuotaExceeded/.test(text))
    return new DatabaseFull(text)
  // The last is all that an iPhone says of a file that is none.
  return /not a database|image is malformed|SQLITE_(?:NOTADB|CORRUPT)|Cannot open the DB/.test(text) ? new DatabaseDamaged(text) : error
}

/**
 * Opens the user's file; `aside` counts those before it that were damaged. One that has lost its beginning is read
 * through the first page of a sound one, where the device can do that.
 */
export type OpenDatabase = (userId: number, aside?: number, firstPage?: string) => Promise<Database>

/** The name of that file */
export const fileOf = (userId: number, aside: number): string => aside ? `${userId}_${aside}` : String(userId)

/** What a device provides: statements that run in the order in which they are given. */
export interface Driver {
  all<Row>(sql: string, values: SqlValue[]): Promise<Row[]>
  /** `alone`: no transaction is open, so the statements make up one of their own. */
  batch(statements: Statement[], alone: boolean): Promise<Changes>
  begin(): Promise<unknown>
  commit(): Promise<unknown>
  rollback(): Promise<unknown>
  close(): Promise<void>
}
