import type { Database, Driver, SqlValue, Statement, WriteResult } from './database'
import { shallowRef } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { convertFullOrDamagedError, DatabaseClosed, DatabaseDamaged } from './database'
import { changedTablesOf, changedTablesOfBatch, notifyTablesChanged } from './tableChanges'

/** The id of the user whose open database turned out to be damaged */
export const damagedDatabaseOf = shallowRef<number>()

/** Wraps a driver so that `onChanged` is called with the tables that a statement has changed. */
function trackChanges(driver: Driver, onChanged: (tables: string[]) => void) {
  return {
    async write(statements: Statement[], needsTransaction: boolean): Promise<WriteResult> {
      const result = await driver.batch(statements, needsTransaction)
      if (result.changes)
        onChanged(changedTablesOfBatch(statements))
      return result
    },
    async read<Row>(sql: string, values: SqlValue[]): Promise<Row[]> {
      const rows = await driver.all<Row>(sql, values)
      // Statements with `RETURNING` are run like queries, but change tables, too.
      onChanged(changedTablesOf(sql))
      return rows
    },
  }
}

/**
 * Makes other statements wait while a transaction runs. Otherwise statements are sent immediately, because SQLite
 * itself keeps their order.
 */
function createStatementQueue() {
  const enqueue = createQueue()
  let queued = 0
  const exclusively = <T>(work: () => Promise<T>): Promise<T> => {
    queued++
    return enqueue(work).finally(() => queued--)
  }
  return { alone: exclusively, immediately: <T>(work: () => Promise<T>): Promise<T> => queued ? exclusively(work) : work() }
}

/** Creates the `Database` for a file that a driver has opened: adds transactions, ordering and change notifications. */
export function createDatabaseFromDriver(userId: number, driver: Driver): Database {
  let closed = false
  const { alone, immediately: atOnce } = createStatementQueue()
  const run = <T>(work: () => Promise<T>, schedule = atOnce): Promise<T> => closed
    ? Promise.reject(new DatabaseClosed())
    : schedule(work).catch((error) => {
        const databaseError = convertFullOrDamagedError(error)
        if (databaseError instanceof DatabaseDamaged)
          damagedDatabaseOf.value = userId
        throw databaseError
      })
  const { write, read } = trackChanges(driver, notifyTablesChanged)

  async function transaction<T>(work: (tx: Database) => Promise<T>): Promise<T> {
    await driver.begin()
    const written = new Set<string>()
    const { tx, end } = openTransaction(userId, trackChanges(driver, tables => tables.forEach(table => written.add(table))))
    let result: T
    try {
      result = await work(tx).finally(end)
      await driver.commit()
    }
    catch (error) {
      // Rolling back fails if SQLite has already done so itself, for example because the disk is full.
      await driver.rollback().catch(() => {})
      throw error
    }
    notifyTablesChanged(written)
    return result
  }

  return {
    userId,
    get closed() {
      return closed
    },
    run: (sql, values = []) => run(() => write([{ sql, values }], true)),
    all: (sql, values = []) => run(() => read(sql, values)),
    batch: statements => run(() => write(statements, true)),
    transaction: work => run(() => transaction(work), alone),
    close() {
      const isOpen = !closed
      closed = true
      return alone(async () => isOpen ? driver.close() : undefined)
    },
  }
}

function openTransaction(userId: number, { write, read }: ReturnType<typeof trackChanges>): { tx: Database, end: () => void } {
  let closed = false
  let failure: unknown

  function ifOpen<T>(run: () => Promise<T>): Promise<T> {
    return closed ? Promise.reject(new DatabaseClosed('The transaction has ended')) : run()
  }

  /**
   * If a batch or nested transaction fails, the whole transaction fails, even if its caller catches the error: some of
   * the statements may have run.
   */
  async function failWithTransaction<T>(run: () => Promise<T>): Promise<T> {
    try {
      return await ifOpen(run)
    }
    catch (error) {
      failure ??= error
      throw error
    }
  }

  const tx: Database = {
    userId,
    get closed() {
      return closed
    },
    run: (sql, values = []) => ifOpen(() => write([{ sql, values }], false)),
    all: (sql, values = []) => ifOpen(() => read(sql, values)),
    batch: statements => failWithTransaction(() => write(statements, false)),
    transaction: work => failWithTransaction(() => work(tx)),
    close: () => Promise.reject(new Error('A transaction ends with its work')),
  }
  return {
    tx,
    end() {
      closed = true
      if (failure)
        throw failure
    },
  }
}
