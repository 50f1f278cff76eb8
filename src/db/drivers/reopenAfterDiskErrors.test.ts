/*
 * Checks how a database behaves when its file fails with disk errors. The driver under test gets
 * an opening function that wraps a real file in memory, and the tests steer it through shared
 * variables: one makes the next statement fail, another makes openings fail, and a counter shows
 * how often the file was opened. `beforeEach` resets them before it opens the database.
 */
import type { Database, Driver } from '../database'
import { beforeEach, expect, it } from 'vitest'
import { createDatabaseFromDriver } from '../connection'
import { openMemoryFile } from './memory'
import { reopenAfterDiskErrors } from './reopenAfterDiskErrors'

const DISK_ERROR = 'disk I/O error: INSERT'

let db: Database
let openCount: number
/** The message with which the next statement fails */
let nextError: string | undefined
/** The next attempts to open the file fail. */
let unreachable: number

/** Opens a real file. After a disk error, SQLite ends the transaction itself. */
async function openFile(): Promise<Driver> {
  // With 1, the first attempt fails and the next one finds 0 and succeeds.
  if (unreachable-- > 0)
    throw new Error('not reachable')
  openCount++
  const file = await openMemoryFile('disk-errors')
  async function runOrFail<Result>(statement: () => Promise<Result>): Promise<Result> {
    // Taken and cleared before anything is awaited, so that exactly one statement fails.
    const message = nextError
    nextError = undefined
    if (!message)
      return statement()
    // Outside a transaction there is nothing to roll back, and that error is ignored.
    await file.rollback().catch(() => {})
    throw new Error(message)
  }
  return {
    ...file,
    // Like a worker's, the response arrives after that to an earlier query.
    begin: () => file.begin().finally(() => new Promise(resolve => setTimeout(resolve))),
    all: (...query) => runOrFail(() => file.all(...query)),
    batch: (...statements) => runOrFail(() => file.batch(...statements)),
  }
}

const add = (name: string, to = db) => to.run('INSERT INTO Notes VALUES (?)', [name])
const storedNames = async () => (await db.all<{ name: string }>('SELECT name FROM Notes')).map(({ name }) => name)

beforeEach(async () => {
  openCount = 0
  unreachable = 0
  nextError = undefined
  db = createDatabaseFromDriver(1, await reopenAfterDiskErrors(openFile))
  // The file in memory outlives `close`, so the table of the previous test is still there.
  await db.run('DROP TABLE IF EXISTS Notes')
  await db.run('CREATE TABLE Notes (name TEXT)')
  await add('before')
  // Vitest calls the returned function after each test.
  return () => db.close()
})

it('opens the file again after a disk error, but not when the disk is full', async () => {
  nextError = DISK_ERROR
  // Both statements start before the first one's error arrives, so the second still succeeds on
  // the old file.
  const results = await Promise.allSettled([add('failed'), add('sent together')])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  // The file is opened again only when the next statement needs it, so that statement meets this
  // failure.
  unreachable = 1
  await expect(add('not reachable')).rejects.toThrow('not reachable')
  await Promise.all([add('after'), add('last')])
  // One opening in `beforeEach` and one after the error; the refused attempt isn't counted.
  expect(openCount).toBe(2)
  expect(await storedNames()).toEqual(['before', 'sent together', 'after', 'last'])

  nextError = `The disk is full: ${DISK_ERROR}`
  await expect(add('too much')).rejects.toThrow('full')
  await add('smaller')
  expect(openCount).toBe(2)
})

it('repeats a failed query, but not one that changes something or belongs to a transaction', async () => {
  nextError = DISK_ERROR
  expect(await storedNames()).toEqual(['before'])
  expect(openCount).toBe(2)

  nextError = DISK_ERROR
  // This goes through `all` like a query, but it changes a table and so mustn't be repeated.
  await expect(db.all(`UPDATE Notes SET name = name || '!' RETURNING name`)).rejects.toThrow(DISK_ERROR)
  nextError = DISK_ERROR
  // The query's error arrives while the transaction is beginning. Opening the file again then
  // would lose the transaction, so both are rejected.
  const results = await Promise.allSettled([storedNames(), db.transaction(tx => add('without transaction', tx))])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(await storedNames()).toEqual(['before'])
})

it('stores nothing of a transaction with a disk error, even if its work continues', async () => {
  const transaction = db.transaction(async (tx) => {
    await add('first', tx)
    nextError = DISK_ERROR
    // The work hides its errors and ends normally, so the commit has to fail.
    await add('second', tx).catch(() => {})
    await add('third', tx).catch(() => {})
  })
  const next = add('next')
  await expect(transaction).rejects.toThrow(DISK_ERROR)
  await next
  expect(await storedNames()).toEqual(['before', 'next'])
  expect(openCount).toBe(2)
})
