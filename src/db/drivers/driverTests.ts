/*
 * Checks a driver through the `Database` that its `open` function returns, using real SQL on a
 * scratch table. Each test gets a fresh `Things` table from `withTable` and throws at the first
 * mismatch, so a resolved promise means success. The tests share one user's file and recreate its
 * table, so they must run one after the other.
 */
import type { Database, OpenDatabase } from '../database'
import { onAnyTableChanged } from '../tableChanges'

const pause = () => new Promise(resolve => setTimeout(resolve, 20))

/** Tests that every driver must pass. They also run in the browser, so they use no test framework. */
export const driverTests: Record<string, (open: OpenDatabase) => Promise<void>> = {
  'returns texts and numbers unchanged': open => withTable(open, async (db) => {
    // Quotes, LIKE wildcards, an emoji, line breaks, an empty text and a very long one: each must
    // survive the way to SQLite and back.
    const texts = [`O'Neil said "100%" \\ a_b`, '你好😀\n\t{微笑}', '', 'x'.repeat(300_000)]
    // Sizes run from null to 3e15, beyond 32 bits but still exact as a JavaScript number.
    await db.batch([{ sql: 'INSERT INTO Things (name, size) VALUES (?, ?)', rows: texts.map((text, index) => [text, index ? index * 1e15 : null]) }])
    await db.run('INSERT INTO Things (size) VALUES (?)', [-1.5])
    same(await db.all('SELECT name, size FROM Things ORDER BY id'), [
      ...texts.map((name, index) => ({ name, size: index ? index * 1e15 : null })),
      { name: null, size: -1.5 },
    ])
  }),

  'accepts lists with more values than SQLite has parameters': open => withTable(open, async (db) => {
    // The whole list travels as one JSON parameter, the way `IN_LIST` conditions pass theirs.
    const ids = Array.from({ length: 50_000 }, (_, index) => index)
    same(await db.all('SELECT count(*) AS count FROM json_each(?)', [JSON.stringify(ids)]), [{ count: 50_000 }])
  }),

  'returns thousands of rows in order': open => withTable(open, async (db) => {
    // The browser's client joins rows that arrive in several messages; none may be lost or
    // swapped.
    const rows = Array.from({ length: 2001 }, (_, index) => ({ id: index + 1 }))
    await db.batch([{ sql: 'INSERT INTO Things (id) VALUES (?)', rows: rows.map(({ id }) => [id]) }])
    same(await db.all('SELECT id FROM Things ORDER BY id'), rows)
  }),

  'runs statements in the order of the calls': open => withTable(open, async (db) => {
    // Neither write is awaited, so the query sees 'second' only if calls keep their order.
    const added = db.run(`INSERT INTO Things (name) VALUES ('first')`)
    const changed = db.run(`UPDATE Things SET name = 'second'`)
    same(await db.all('SELECT name FROM Things'), [{ name: 'second' }])
    // The update inserts nothing, so `lastId` still names the row inserted before it.
    same(await Promise.all([added, changed]), [{ changes: 1, lastId: 1 }, { changes: 1, lastId: 1 }])

    const whole = db.transaction(tx => tx.run(`UPDATE Things SET name = 'third'`))
    // Called while the transaction is pending, so it has to wait for the commit. The next call
    // follows as soon as `whole` resolves and must not overtake this one.
    const waited = db.run(`UPDATE Things SET name = name || ', fourth'`)
    await whole
    await db.run(`UPDATE Things SET name = name || ', fifth'`)
    await waited
    same(await db.all('SELECT name FROM Things'), [{ name: 'third, fourth, fifth' }])
  }),

  'applies a batch completely or not at all': open => withTable(open, async (db) => {
    // The third row repeats id 1, which must also undo rows 1 and 2.
    await fails(db.batch([{ sql: 'INSERT INTO Things (id) VALUES (?)', rows: [[1], [2], [1]] }]))
    await fails(db.batch([{ sql: 'INSERT INTO Things (id) VALUES (3)' }, { sql: 'INSERT INTO Nowhere VALUES (1)' }]))
    same(await count(db), 0)
    same(await db.batch([{ sql: 'INSERT INTO Things (id) VALUES (?)', rows: [[4], [5]] }]), { changes: 2, lastId: 5 })
  }),

  'isolates transactions, and rolls them back after an error': open => withTable(open, async (db) => {
    const insert = 'INSERT INTO Things (id) VALUES (?)'
    const failed = db.transaction(async (tx) => {
      await tx.run(insert, [1])
      // Keeps the transaction open long enough for the insert below to be requested in the middle
      // of it.
      await pause()
      throw new Error('changed my mind')
    })
    // The new id reveals what this statement saw: 10 after the rollback, but 11 if the uncommitted
    // row was visible.
    const meanwhile = db.run('INSERT INTO Things (id) SELECT 10 + count(*) FROM Things')
    same(await fails(failed), 'changed my mind')
    await meanwhile
    same(await db.all('SELECT id FROM Things'), [{ id: 10 }])

    let late: Database | undefined
    await fails(db.transaction(async (tx) => {
      late = tx
      await tx.run(insert, [2])
      // Swallowing the batch's error doesn't rescue the transaction: it still fails as a whole,
      // and row 2 is rolled back.
      await tx.batch([{ sql: insert, rows: [[3], [3]] }]).catch(() => {})
    }))
    // A `tx` kept beyond its transaction must reject instead of writing outside it.
    await fails(late!.run(insert, [4]))
    same(await count(db), 1)
  }),

  'reports a transaction that can\'t be committed': open => withTable(open, async (db) => {
    await db.all('PRAGMA foreign_keys = on')
    // A deferred reference is checked at COMMIT, so the insert succeeds and the commit itself
    // fails.
    await db.run('CREATE TABLE Parts (thing INTEGER REFERENCES Things (id) DEFERRABLE INITIALLY DEFERRED)')
    await fails(db.transaction(tx => tx.run('INSERT INTO Parts VALUES (7)')))
    same(await db.all('SELECT * FROM Parts'), [])
    // `withTable` only drops `Things`, so this table would otherwise stay in the shared file.
    await db.run('DROP TABLE Parts')
  }),

  'reports a full storage, and works again when there is space': open => withTable(open, async (db) => {
    const insert = (to = db) => to.run('INSERT INTO Things (name) VALUES (?)', ['x'.repeat(3_000_000)])
    // SQLite doesn't lower the limit below the current size, so the file merely can't grow, and
    // three million characters don't fit.
    await db.all('PRAGMA max_page_count = 1')
    // As the work of a transaction, `insert` receives `tx` as its `to`.
    for (const work of [() => insert(), () => db.transaction(insert)])
      same(await work().then(() => 'stored', error => error.name), 'DatabaseFull')
    await db.all('PRAGMA max_page_count = 1000000')
    // Succeeds only if the failed transaction is no longer open.
    await insert()
    same(await count(db), 1)
  }),

  'reports changed tables after the commit': open => withTable(open, async (db) => {
    await db.run('DROP TABLE IF EXISTS Others')
    await db.run('CREATE TABLE Others (id INTEGER PRIMARY KEY)')
    const reported: string[][] = []
    const stop = onAnyTableChanged(tables => reported.push([...tables].sort()))
    await db.run('INSERT OR REPLACE INTO Things (id) VALUES (1)')
    // Matches no row, so it must not be reported; neither must the query after it.
    await db.run(`UPDATE Things SET name = 'nobody' WHERE id = 7`)
    await db.all('SELECT * FROM Things')
    same(reported, [['Things']])

    await db.transaction(async (tx) => {
      await tx.run('DELETE FROM Things')
      // The second row conflicts with the first and takes the update path. Only `Others` may be
      // reported, not a word from the upsert clause.
      await tx.batch([{ sql: 'INSERT INTO Others (id) VALUES (?) ON CONFLICT (id) DO UPDATE SET id = id', rows: [[1], [1]] }])
      // Nothing is reported before the commit; afterwards both tables arrive in a single report.
      same(reported.length, 1)
    })
    same(reported.slice(1), [['Others', 'Things']])

    await fails(db.transaction(async (tx) => {
      await tx.run('INSERT INTO Things (id) VALUES (2)')
      throw new Error('changed my mind')
    }))
    same(reported.length, 2)
    stop()
  }),

  'rejects calls after closing, and finds all data when opened again': open => withTable(open, async (db) => {
    const last = db.run(`INSERT INTO Things (name) VALUES ('kept')`)
    // Closing takes effect for new calls at once, while the insert requested before it still
    // finishes.
    const closing = db.close()
    await fails(db.run('DELETE FROM Things'))
    await last
    await closing
    const again = await open(db.userId)
    same(await again.all('SELECT name FROM Things'), [{ name: 'kept' }])
    // The next user id must lead to a separate file without this table.
    const other = await open(db.userId + 1)
    same(await other.all(`SELECT name FROM sqlite_master WHERE name = 'Things'`), [])
    await Promise.all([again.close(), other.close()])
  }),
}

/**
 * Drops the table before the test, not after, since an earlier run may have left one in the file.
 * A test may close `db` itself, because closing twice is harmless.
 */
async function withTable(open: OpenDatabase, work: (db: Database) => Promise<void>): Promise<void> {
  const db = await open(900)
  await db.run('DROP TABLE IF EXISTS Things')
  await db.run('CREATE TABLE Things (id INTEGER PRIMARY KEY, name TEXT, size REAL)')
  await work(db)
  await db.close()
}

/**
 * Compares JSON texts, so the order of keys counts as well. Messages are cut because some values
 * have hundreds of thousands of characters.
 */
function same(found: unknown, expected: unknown): void {
  const [one, other] = [found, expected].map(value => JSON.stringify(value))
  if (one !== other)
    throw new Error(`Found ${one.slice(0, 500)} instead of ${other.slice(0, 500)}`)
}

async function count(db: Database): Promise<number> {
  const [row] = await db.all<{ count: number }>('SELECT count(*) AS count FROM Things')
  return row.count
}

/** Throws unless `work` fails. Returns the message of its error. */
async function fails(work: Promise<unknown>): Promise<string> {
  try {
    await work
  }
  catch (error) {
    return (error as Error).message
  }
  // Stands outside the `try`, or the `catch` would return this message as if `work` had failed.
  throw new Error('It should have failed')
}
