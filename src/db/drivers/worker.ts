import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Statement } from '../database'
import type { DatabaseLocation } from '../upkeep/databaseLocation'
import type { StatementRunner } from './sqlite'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { DatabaseBusy, EngineMissing } from '../database'
import { createStatementRunner } from './sqlite'

/** Longest wait for the database file. A reloaded page needs a moment to release it; another tab keeps it. */
const LOCK_TIMEOUT_MS = 2000
const RETRY_DELAY_MS = 50

/** Exclusive locking is fastest, and full syncing ensures that reported commits are on the disk. */
const SETTINGS = [
  'locking_mode = exclusive',
  'journal_mode = wal',
  'synchronous = full',
  'temp_store = memory',
  'cache_size = -16000',
]

/** Whether the last error was caused by a full disk, which SQLite reports as a general disk error */
let isDiskFull = false
const accessHandlePrototype = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: { write: (bytes: Uint8Array, options: object) => number } } }).FileSystemSyncAccessHandle.prototype
const { write } = accessHandlePrototype
accessHandlePrototype.write = function (bytes, options) {
  try {
    const written = write.call(this, bytes, options)
    isDiskFull ||= written !== bytes.byteLength
    return written
  }
  catch (error) {
    isDiskFull ||= (error as Error).name === 'QuotaExceededError'
    throw error
  }
}

const engine = sqlite3InitModule().catch((error) => {
  throw new EngineMissing(String(error))
})
let file: StatementRunner
let releaseLock: () => void

const acquireLock = (name: string) => new Promise<void>((resolve, reject) => {
  navigator.locks.request(name, { signal: AbortSignal.timeout(LOCK_TIMEOUT_MS) }, () => {
    resolve()
    return new Promise<void>(letGo => releaseLock = letGo)
  }).catch(reject)
})

/** Locks the database file until this worker closes it or ends. Rejects if another tab has locked it. */
async function lockFile(fileName: string): Promise<void> {
  const name = `database of ${fileName}`
  for (;;) {
    try {
      return await acquireLock(name)
    }
    catch {
      const { held = [] } = await navigator.locks.query()
      if (held.some(lock => lock.name === name))
        throw new DatabaseBusy()
      // Nobody holds the lock, so only the device was slow: try again.
    }
  }
}

async function openPool(fileName: string) {
  const sqlite3 = await engine
  const options = {
    name: `user-${fileName}`,
    directory: `/databases/${fileName}`,
    // Without this option, the SQLite library would delete a database that it can't open.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const deadline = Date.now() + LOCK_TIMEOUT_MS
  for (;;) {
    try {
      return { sqlite3, pool: await sqlite3.installOpfsSAHPoolVfs(options) }
    }
    catch (error) {
      // A closed page releases its lock a moment before the file, so opening the file may fail at first.
      if (Date.now() > deadline)
        throw error
      await new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
    }
  }
}

const KEEP_ALIVE_INTERVAL_MS = 4 * 60_000

/**
 * Reads the storage folder. Called regularly, because Chromium's private windows delete folders that weren't accessed
 * for ten minutes, even while a database is open.
 */
async function keepFolderAlive(): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  await folder.keys().next()
}

const REPAIRED_FILE = '/mended.db'
/** Length of the file header in bytes. The table definitions follow on the same page. */
const HEADER_LENGTH = 100
const PAGE_COUNT_OFFSET = 28
const FREE_PAGES_OFFSET = 32

/**
 * Opens a copy of a damaged file whose beginning is replaced by that of an intact one: first only the header, then the
 * whole first page.
 */
async function openRepaired(sqlite3: Sqlite3Static, pool: SAHPoolUtil, name: string, firstPage: string): Promise<StatementRunner> {
  const bytes = pool.exportFile(name)
  const intactPage = Uint8Array.from(firstPage.match(/../g)!, byte => Number.parseInt(byte, 16))
  const header = new DataView(intactPage.buffer)
  header.setUint32(PAGE_COUNT_OFFSET, Math.floor(bytes.length / intactPage.length))
  header.setBigUint64(FREE_PAGES_OFFSET, 0n)
  for (const replacement of [intactPage.subarray(0, HEADER_LENGTH), intactPage]) {
    bytes.set(replacement)
    await pool.importDb(REPAIRED_FILE, bytes)
    const sqlite = createStatementRunner(sqlite3, new pool.OpfsSAHPoolDb(REPAIRED_FILE))
    try {
      sqlite.all('SELECT id FROM Messages LIMIT 1', [])
      return sqlite
    }
    catch {
      sqlite.close()
    }
  }
  throw new Error('Nothing of the file can be read')
}

async function openFile(fileName: string, firstPage?: string): Promise<StatementRunner> {
  const { sqlite3, pool } = await openPool(fileName)
  setInterval(keepFolderAlive, KEEP_ALIVE_INTERVAL_MS)
  const name = `/xxx_${fileName}.db`
  const sqlite = firstPage ? await openRepaired(sqlite3, pool, name, firstPage) : createStatementRunner(sqlite3, new pool.OpfsSAHPoolDb(name))
  sqlite.batch(SETTINGS.map(setting => ({ sql: `PRAGMA ${setting}` })), false)
  return {
    ...sqlite,
    close() {
      sqlite.close()
      pool.unlink(REPAIRED_FILE)
      pool.pauseVfs()
    },
  }
}

async function openInMemory(): Promise<StatementRunner> {
  const sqlite3 = await engine
  return createStatementRunner(sqlite3, new sqlite3.oo1.DB(':memory:'))
}

const canStoreFiles = () => navigator.storage.getDirectory().then(() => true, () => false)

const workerFunctions = {
  /**
   * Opens a user's database and returns where it is. Private windows can't store files, so it is in memory there. With
   * `hasFile`, only the existing file is opened: if WebKit can't reach it for a moment, this fails, because messages
   * received into memory meanwhile would be lost.
   */
  async open(fileName: string, hasFile: boolean, firstPage?: string): Promise<DatabaseLocation> {
    await lockFile(fileName)
    const location = hasFile || await canStoreFiles() ? 'file' : 'memory'
    const sqlite = await (location === 'file' ? openFile(fileName, firstPage) : openInMemory())
    file = {
      ...sqlite,
      close() {
        sqlite.close()
        releaseLock()
      },
    }
    return location
  },
  all: (sql: string, values: (string | number | null)[]) => file.all(sql, values),
  batch: (statements: Statement[], needsTransaction: boolean) => file.batch(statements, needsTransaction),
  close: () => file.close(),
}

export type WorkerFunctions = typeof workerFunctions

export interface WorkerRequest {
  id: number
  name: keyof WorkerFunctions
  args: unknown[]
}

export interface WorkerResponse {
  id: number
  result?: unknown
  /** The next rows of a long result. Another response follows. */
  rows?: unknown[]
  error?: { name: string, message: string }
}

/** Rows per response. Long results are sent in parts, so that the page doesn't freeze while receiving them. */
const BATCH_SIZE = 500

function sendFirstRows(id: number, result: unknown): unknown {
  if (!Array.isArray(result))
    return result
  let sent = 0
  for (; result.length - sent > BATCH_SIZE; sent += BATCH_SIZE)
    postMessage({ id, rows: result.slice(sent, sent + BATCH_SIZE) } satisfies WorkerResponse)
  return sent ? result.slice(sent) : result
}

globalThis.onmessage = async ({ data: { id, name, args } }: MessageEvent<WorkerRequest>) => {
  const response: WorkerResponse = { id }
  isDiskFull = false
  try {
    response.result = sendFirstRows(id, await (workerFunctions[name] as (...given: unknown[]) => unknown)(...args))
  }
  catch (error) {
    const { name, message } = error as Error
    response.error = { name, message: isDiskFull || name === 'QuotaExceededError' ? `The disk is full: ${message}` : message }
  }
  postMessage(response)
}
