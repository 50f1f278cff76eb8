import type { Database, Driver } from './engine'
import { turns } from '@/common/turns'
import { DatabaseClosed } from './engine'

/** Turns what a device provides into a user's database: in turn, in transactions, and until it is closed. */
export function connect(userId: number, driver: Driver): Database {
  let closed = false
  const inTurn = turns()
  const ask = <T>(work: () => Promise<T>) => closed ? Promise.reject(new DatabaseClosed()) : inTurn(work)

  async function transaction<T>(work: (tx: Database) => Promise<T>): Promise<T> {
    await driver.begin()
    const { tx, end } = openTransaction(userId, driver)
    try {
      const result = await work(tx).finally(end)
      await driver.commit()
      return result
    }
    catch (error) {
      // The engine has already rolled back by itself after some failures, such as a full disk.
      await driver.rollback().catch(() => {})
      throw error
    }
  }

  return {
    userId,
    get closed() {
      return closed
    },
    run: (sql, values = []) => ask(() => driver.batch([{ sql, values }], true)),
    all: (sql, values = []) => ask(() => driver.all(sql, values)),
    batch: statements => ask(() => driver.batch(statements, true)),
    transaction: work => ask(() => transaction(work)),
    close() {
      const isOpen = !closed
      closed = true
      return inTurn(async () => isOpen ? driver.close() : undefined)
    },
  }
}

function openTransaction(userId: number, driver: Driver): { tx: Database, end: () => void } {
  let closed = false
  let failure: unknown

  function asLongAsOpen<T>(ask: () => Promise<T>): Promise<T> {
    return closed ? Promise.reject(new DatabaseClosed('The transaction has ended')) : ask()
  }

  /** What belongs together and fails in part takes the whole transaction along, even when somebody catches it. */
  async function wholly<T>(ask: () => Promise<T>): Promise<T> {
    try {
      return await asLongAsOpen(ask)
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
    run: (sql, values = []) => asLongAsOpen(() => driver.batch([{ sql, values }], false)),
    all: (sql, values = []) => asLongAsOpen(() => driver.all(sql, values)),
    batch: statements => wholly(() => driver.batch(statements, false)),
    transaction: work => wholly(() => work(tx)),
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
