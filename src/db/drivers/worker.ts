import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Statement } from '../engine'
import type { SqliteFile } from './sqlite'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { DatabaseBusy, EngineMissing } from '../engine'
import { openSqlite } from './sqlite'

/** A page that reloads waits for its former self to let go; another tab won't within this time. */
const LONGEST_WAIT_MS = 2000
const NEXT_TRY_MS = 50

/** Nobody else opens the file, so what was read stays valid; and each commit is on the disk before it is reported. */
const SETTINGS = [
  'locking_mode = exclusive',
  'journal_mode = wal',
  'synchronous = full',
  'temp_store = memory',
  'cache_size = -16000',
]

/** Beyond its room a browser answers another length than it was given, or refuses; the engine calls either an error of the disk. */
let outOfRoom = false
const handles = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: { write: (bytes: Uint8Array, options: object) => number } } }).FileSystemSyncAccessHandle.prototype
const { write } = handles
handles.write = function (bytes, options) {
  try {
    const written = write.call(this, bytes, options)
    outOfRoom ||= written !== bytes.byteLength
    return written
  }
  catch (error) {
    outOfRoom ||= (error as Error).name === 'QuotaExceededError'
    throw error
  }
}

const engine = sqlite3InitModule().catch((error) => {
  throw new EngineMissing(String(error))
})
let file: SqliteFile
let release: () => void

const takeLock = (name: string) => new Promise<void>((resolve, reject) => {
  navigator.locks.request(name, { signal: AbortSignal.timeout(LONGEST_WAIT_MS) }, () => {
    resolve()
    return new Promise<void>(letGo => release = letGo)
  }).catch(reject)
})

/** Held until this worker closes the file or ends. */
async function lock(place: string): Promise<void> {
  const name = `database of ${place}`
  for (;;) {
    try {
      return await takeLock(name)
    }
    catch {
      const { held = [] } = await navigator.locks.query()
      if (held.some(lock => lock.name === name))
        throw new DatabaseBusy()
      // A slow machine only took its time.
    }
  }
}

async function openPool(place: string) {
  const sqlite3 = await engine
  const options = {
    name: `user-${place}`,
    directory: `/databases/${place}`,
    // Without this a file that can't be opened is deleted.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const lastTry = Date.now() + LONGEST_WAIT_MS
  for (;;) {
    try {
      return { sqlite3, pool: await sqlite3.installOpfsSAHPoolVfs(options) }
    }
    catch (error) {
      // The handles of a page that has just gone are freed a moment after its lock.
      if (Date.now() > lastTry)
        throw error
      await new Promise(resolve => setTimeout(resolve, NEXT_TRY_MS))
    }
  }
}

const LOOK_EVERY_MS = 4 * 60_000

/**
 * Private windows of Chromium keep files in memory, and forget a folder that nobody has listed for ten minutes, together
 * with the database that is open in it.
 */
async function listFolder(): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  await folder.keys().next()
}
setInterval(listFolder, LOOK_EVERY_MS)

const MENDED = '/mended.db'
/** The first bytes make a file a database; the rest of its first page knows the tables. */
const HEADER = 100
const PAGES_AT = 28
const FREE_PAGES_AT = 32

/** Reads a copy of a file that has lost its beginning, with that of a sound one in its place. */
async function openMended(sqlite3: Sqlite3Static, pool: SAHPoolUtil, name: string, firstPage: string): Promise<SqliteFile> {
  const bytes = pool.exportFile(name)
  const sound = Uint8Array.from(firstPage.match(/../g)!, byte => Number.parseInt(byte, 16))
  const header = new DataView(sound.buffer)
  header.setUint32(PAGES_AT, Math.floor(bytes.length / sound.length))
  header.setBigUint64(FREE_PAGES_AT, 0n)
  for (const part of [sound.subarray(0, HEADER), sound]) {
    bytes.set(part)
    await pool.importDb(MENDED, bytes)
    const sqlite = openSqlite(sqlite3, new pool.OpfsSAHPoolDb(MENDED))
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

const work = {
  async open(place: string, firstPage?: string) {
    await lock(place)
    const { sqlite3, pool } = await openPool(place)
    const name = `/xxx_${place}.db`
    const sqlite = firstPage ? await openMended(sqlite3, pool, name, firstPage) : openSqlite(sqlite3, new pool.OpfsSAHPoolDb(name))
    sqlite.batch(SETTINGS.map(setting => ({ sql: `PRAGMA ${setting}` })), false)
    file = {
      ...sqlite,
      close() {
        sqlite.close()
        pool.unlink(MENDED)
        pool.pauseVfs()
        release()
      },
    }
  },
  all: (sql: string, values: (string | number | null)[]) => file.all(sql, values),
  batch: (statements: Statement[], alone: boolean) => file.batch(statements, alone),
  close: () => file.close(),
}

export type Work = typeof work

export interface Question {
  id: number
  name: keyof Work
  given: unknown[]
}

export interface Answer {
  id: number
  result?: unknown
  /** A part of a long result, sent ahead of the rest */
  rows?: unknown[]
  error?: { name: string, message: string }
}

/** Thousands of rows at once would hold up the page that reads them. */
const PORTION = 500

function sendAhead(id: number, result: unknown): unknown {
  if (!Array.isArray(result))
    return result
  let sent = 0
  for (; result.length - sent > PORTION; sent += PORTION)
    postMessage({ id, rows: result.slice(sent, sent + PORTION) } satisfies Answer)
  return sent ? result.slice(sent) : result
}

globalThis.onmessage = async ({ data: { id, name, given } }: MessageEvent<Question>) => {
  const answer: Answer = { id }
  outOfRoom = false
  try {
    answer.result = sendAhead(id, await (work[name] as (...given: unknown[]) => unknown)(...given))
  }
  catch (error) {
    const { name, message } = error as Error
    answer.error = { name, message: outOfRoom || name === 'QuotaExceededError' ? `The disk is full: ${message}` : message }
  }
  postMessage(answer)
}
