import type { Changes, Database, Driver, SqlValue, Statement } from './database'
import { shallowRef } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { DatabaseClosed, DatabaseDamaged, toDatabaseError } from './database'
import { changedTablesOf, changedTablesOfAll, notifyTablesChanged } from './tableChanges'

/** The id of the user whose database is damaged */
export const damagedDatabaseOf = shallowRef<number>()

/** Wraps a driver so that `onChanged` is called with the tables that a statement has changed. */
function trackChanges(driver: Driver, onChanged: (tables: string[]) => void) {
  return {
    async write(statements: Statement[], alone: boolean): Promise<Changes> {
      const done = await driver.batch(statements, alone)
      if (done.changes)
        onChanged(changedTablesOfAll(statements))
      return done
    },
    async read<Row>(sql: string, values: SqlValue[]): Promise<Row[]> {
      const rows = await driver.all<Row>(sql, values)
      // Statements with `RETURNING` write and return rows.
      onChanged(changedTablesOf(sql))
      return rows
    },
  }
}

/**
 * A transaction blocks other statements until it ends. Otherwise statements are sent immediately, because the engine
 * keeps their order itself.
 */
function createEngineQueue() {
  const enqueue = createQueue()
  let queued = 0
  const exclusively = <T>(work: () => Promise<T>): Promise<T> => {
    queued++
    return enqueue(work).finally(() => queued--)
  }
  return { alone: exclusively, immediately: <T>(work: () => Promise<T>): Promise<T> => queued ? exclusively(work) : work() }
}

/** Creates a user's database from a driver and adds transactions, ordering and change notifications. */
export function openDatabase(userId: number, driver: Driver): Database {
  let closed = false
  const { alone, immediately: atOnce } = createEngineQueue()
  const run = <T>(work: () => Promise<T>, schedule = atOnce): Promise<T> => closed
    ? Promise.reject(new DatabaseClosed())
    : schedule(work).catch((error) => {
        const named = toDatabaseError(error)
        if (named instanceof DatabaseDamaged)
          damagedDatabaseOf.value = userId
        throw named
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
      // The engine rolls back by itself after some failures, such as a full disk.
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

  /** If a batch or nested transaction fails, the whole transaction fails, even if the error is caught. */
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
