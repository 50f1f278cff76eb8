import type { Changes, Database, Driver, SqlValue, Statement } from './engine'
import { shallowRef } from 'vue'
import { turns } from '@/common/flow/turns'
import { DatabaseClosed, DatabaseDamaged, namedError } from './engine'
import { tablesIn, tablesOf, tellWritten } from './written'

/** Whose database has turned out to be damaged */
export const damaged = shallowRef<number>()

/** Runs statements and notes the tables that they changed. */
function noting(driver: Driver, note: (tables: string[]) => void) {
  return {
    async write(statements: Statement[], alone: boolean): Promise<Changes> {
      const done = await driver.batch(statements, alone)
      if (done.changes)
        note(tablesOf(statements))
      return done
    },
    async read<Row>(sql: string, values: SqlValue[]): Promise<Row[]> {
      const rows = await driver.all<Row>(sql, values)
      // A statement may write and answer rows.
      note(tablesIn(sql))
      return rows
    },
  }
}

/**
 * A transaction has the engine for itself. What is asked while none is under way goes there at once: the engine keeps
 * the order, and a page that opens has its answers when it has been drawn.
 */
function engineTurns() {
  const inTurn = turns()
  let inLine = 0
  const alone = <T>(work: () => Promise<T>): Promise<T> => {
    inLine++
    return inTurn(work).finally(() => inLine--)
  }
  return { alone, atOnce: <T>(work: () => Promise<T>): Promise<T> => inLine ? alone(work) : work() }
}

/** Turns what a device provides into a user's database: in order, in transactions, and until it is closed. */
export function openDatabase(userId: number, driver: Driver): Database {
  let closed = false
  const { alone, atOnce } = engineTurns()
  const ask = <T>(work: () => Promise<T>, turn = atOnce): Promise<T> => closed
    ? Promise.reject(new DatabaseClosed())
    : turn(work).catch((error) => {
        const named = namedError(error)
        if (named instanceof DatabaseDamaged)
          damaged.value = userId
        throw named
      })
  const { write, read } = noting(driver, tellWritten)

  async function transaction<T>(work: (tx: Database) => Promise<T>): Promise<T> {
    await driver.begin()
    const written = new Set<string>()
    const { tx, end } = openTransaction(userId, noting(driver, tables => tables.forEach(table => written.add(table))))
    let result: T
    try {
      result = await work(tx).finally(end)
      await driver.commit()
    }
    catch (error) {
      // The engine has already rolled back by itself after some failures, such as a full disk.
      await driver.rollback().catch(() => {})
      throw error
    }
    tellWritten(written)
    return result
  }

  return {
    userId,
    get closed() {
      return closed
    },
    run: (sql, values = []) => ask(() => write([{ sql, values }], true)),
    all: (sql, values = []) => ask(() => read(sql, values)),
    batch: statements => ask(() => write(statements, true)),
    transaction: work => ask(() => transaction(work), alone),
    close() {
      const isOpen = !closed
      closed = true
      return alone(async () => isOpen ? driver.close() : undefined)
    },
  }
}

function openTransaction(userId: number, { write, read }: ReturnType<typeof noting>): { tx: Database, end: () => void } {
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
    run: (sql, values = []) => asLongAsOpen(() => write([{ sql, values }], false)),
    all: (sql, values = []) => asLongAsOpen(() => read(sql, values)),
    batch: statements => wholly(() => write(statements, false)),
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
