import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Statement } from '../database'
import type { SqliteFile } from './sqlite'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { DatabaseBusy, EngineMissing } from '../database'
import { createSqliteConnection } from './sqlite'

/** Longest wait for the file. A reloaded page needs a moment to release it; another tab keeps it. */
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
const handles = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: { write: (bytes: Uint8Array, options: object) => number } } }).FileSystemSyncAccessHandle.prototype
const { write } = handles
handles.write = function (bytes, options) {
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
let file: SqliteFile
let release: () => void

const takeLock = (name: string) => new Promise<void>((resolve, reject) => {
  navigator.locks.request(name, { signal: AbortSignal.timeout(LOCK_TIMEOUT_MS) }, () => {
    resolve()
    return new Promise<void>(letGo => release = letGo)
  }).catch(reject)
})

/** Locks the file until this worker closes it or ends. */
async function lock(fileName: string): Promise<void> {
  const name = `database of ${fileName}`
  for (;;) {
    try {
      return await takeLock(name)
    }
    catch {
      const { held = [] } = await navigator.locks.query()
      if (held.some(lock => lock.name === name))
        throw new DatabaseBusy()
      // The lock is free: the machine was just slow.
    }
  }
}

async function openPool(fileName: string) {
  const sqlite3 = await engine
  const options = {
    name: `user-${fileName}`,
    directory: `/databases/${fileName}`,
    // Otherwise a file that can't be opened is deleted.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const deadline = Date.now() + LOCK_TIMEOUT_MS
  for (;;) {
    try {
      return { sqlite3, pool: await sqlite3.installOpfsSAHPoolVfs(options) }
    }
    catch (error) {
      // The file handles of a closed page are released a moment after its lock.
      if (Date.now() > deadline)
        throw error
      await new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
    }
  }
}

const KEEP_ALIVE_INTERVAL_MS = 4 * 60_000

/**
 * Lists the storage folder regularly. Chromium's private windows delete folders that weren't accessed for ten minutes,
 * even with an open database.
 */
async function keepFolderAlive(): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  await folder.keys().next()
}
setInterval(keepFolderAlive, KEEP_ALIVE_INTERVAL_MS)

const REPAIRED_FILE = '/mended.db'
/** Length of the file header, which is followed by the table definitions on the same page */
const HEADER_LENGTH = 100
const PAGE_COUNT_OFFSET = 28
const FREE_PAGES_OFFSET = 32

/** Opens a copy of a damaged file whose first page is replaced by that of an intact one. */
async function openRepaired(sqlite3: Sqlite3Static, pool: SAHPoolUtil, name: string, firstPage: string): Promise<SqliteFile> {
  const bytes = pool.exportFile(name)
  const intactPage = Uint8Array.from(firstPage.match(/../g)!, byte => Number.parseInt(byte, 16))
  const header = new DataView(intactPage.buffer)
  header.setUint32(PAGE_COUNT_OFFSET, Math.floor(bytes.length / intactPage.length))
  header.setBigUint64(FREE_PAGES_OFFSET, 0n)
  for (const replacement of [intactPage.subarray(0, HEADER_LENGTH), intactPage]) {
    bytes.set(replacement)
    await pool.importDb(REPAIRED_FILE, bytes)
    const sqlite = createSqliteConnection(sqlite3, new pool.OpfsSAHPoolDb(REPAIRED_FILE))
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

const workerFunctions = {
  async open(fileName: string, firstPage?: string) {
    await lock(fileName)
    const { sqlite3, pool } = await openPool(fileName)
    const name = `/xxx_${fileName}.db`
    const sqlite = firstPage ? await openRepaired(sqlite3, pool, name, firstPage) : createSqliteConnection(sqlite3, new pool.OpfsSAHPoolDb(name))
    sqlite.batch(SETTINGS.map(setting => ({ sql: `PRAGMA ${setting}` })), false)
    file = {
      ...sqlite,
      close() {
        sqlite.close()
        pool.unlink(REPAIRED_FILE)
        pool.pauseVfs()
        release()
      },
    }
  },
  all: (sql: string, values: (string | number | null)[]) => file.all(sql, values),
  batch: (statements: Statement[], alone: boolean) => file.batch(statements, alone),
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
  /** A part of a long result, sent before the rest */
  rows?: unknown[]
  error?: { name: string, message: string }
}

/** Long results are sent in parts, so that the page doesn't freeze while receiving them. */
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
  const answer: WorkerResponse = { id }
  isDiskFull = false
  try {
    answer.result = sendFirstRows(id, await (workerFunctions[name] as (...given: unknown[]) => unknown)(...args))
  }
  catch (error) {
    const { name, message } = error as Error
    answer.error = { name, message: isDiskFull || name === 'QuotaExceededError' ? `The disk is full: ${message}` : message }
  }
  postMessage(answer)
}
