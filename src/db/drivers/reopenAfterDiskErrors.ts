import type { Driver, SqlValue } from '../database'
import { convertFullOrDamagedError } from '../database'
import { changedTablesOf } from '../tableChanges'

interface OpenedFile {
  driver: Promise<Driver>
  /** The disk error after which the file can't be used any more, or why it couldn't be opened */
  error?: unknown
}

const isDiskError = (error: unknown) => /disk I\/O error/.test(String(error)) && convertFullOrDamagedError(error) === error

/**
 * Opens a database file, and opens it again after a disk error, because WebKit invalidates all open files when its
 * network process restarts. Only queries are repeated then, because a failed change may have taken effect. During a
 * transaction the file isn't opened again, and the remaining statements fail, too: otherwise they would be stored
 * without the first ones.
 */
export async function reopenAfterDiskErrors(open: () => Promise<Driver>): Promise<Driver> {
  let currentFile: OpenedFile = { driver: open() }
  let isInTransaction = false
  let isClosed = false
  await currentFile.driver

  function reopen(): void {
    const closed = currentFile.driver.then(driver => driver.close()).catch(() => {})
    const file: OpenedFile = { driver: closed.then(open) }
    file.driver.catch(error => file.error = error)
    currentFile = file
  }

  async function run<Result>(statement: (driver: Driver) => Promise<Result>): Promise<Result> {
    if (currentFile.error && !isInTransaction)
      reopen()
    const file = currentFile
    const driver = await file.driver
    if (file.error)
      throw file.error
    try {
      return await statement(driver)
    }
    catch (error) {
      if (isDiskError(error))
        file.error = error
      throw error
    }
  }

  async function query<Row>(sql: string, values: SqlValue[]): Promise<Row[]> {
    const readRows = () => run(driver => driver.all<Row>(sql, values))
    try {
      return await readRows()
    }
    catch (error) {
      if (!isDiskError(error) || isInTransaction || isClosed || changedTablesOf(sql).length)
        throw error
      return readRows()
    }
  }

  return {
    all: query,
    batch: (statements, needsTransaction) => run(driver => driver.batch(statements, needsTransaction)),
    async begin() {
      const begun = run(driver => driver.begin())
      // Already true while waiting: repeating an earlier query now would open the file again, without the transaction.
      isInTransaction = true
      await begun.catch((error) => {
        isInTransaction = false
        throw error
      })
    },
    async commit() {
      await run(driver => driver.commit())
      isInTransaction = false
    },
    rollback: () => run(driver => driver.rollback()).finally(() => isInTransaction = false),
    // A file that couldn't be opened again needs no closing.
    close() {
      isClosed = true
      return currentFile.driver.then(driver => driver.close(), () => {})
    },
  }
}
