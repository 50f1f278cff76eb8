import type { Database, Driver, WriteResult } from '../database'
import type { WorkerFunctions, WorkerRequest, WorkerResponse } from './worker'
import { prepareWorkerRetry } from '@/platform/missingScripts'
import { createDatabaseFromDriver } from '../connection'
import { DatabaseBusy, EngineMissing, fileNameOf } from '../database'
import { hasDatabaseFile, setDatabaseLocation } from '../upkeep/databaseLocation'
import { getUnusedDatabaseWorker } from './databaseWorker'
import { reopenAfterDiskErrors } from './reopenAfterDiskErrors'

const ERRORS = { DatabaseBusy, EngineMissing }

/** Returns a function that calls a function of the worker by name and resolves with its result. */
function createWorkerClient(worker: Worker) {
  const pendingCalls = new Map<number, { resolve: (result: never) => void, reject: (error: Error) => void, rows: unknown[] }>()
  let lastId = 0

  worker.onmessage = ({ data: { id, rows, result, error } }: MessageEvent<WorkerResponse>) => {
    const { resolve, reject, rows: earlierRows } = pendingCalls.get(id)!
    if (rows)
      return void earlierRows.push(...rows)
    pendingCalls.delete(id)
    if (error)
      reject(new (ERRORS[error.name as keyof typeof ERRORS] ?? Error)(error.message))
    else
      resolve((earlierRows.length ? [...earlierRows, ...result as unknown[]] : result) as never)
  }
  worker.onerror = ({ message }) => {
    // An error without a message means that the worker's script couldn't be loaded.
    pendingCalls.forEach(({ reject }) => reject(message ? new Error(message) : new EngineMissing('The worker could not be loaded')))
    pendingCalls.clear()
  }

  return <Result>(name: keyof WorkerFunctions, ...args: unknown[]) => new Promise<Result>((resolve, reject) => {
    const id = ++lastId
    pendingCalls.set(id, { resolve, reject, rows: [] })
    worker.postMessage({ id, name, args } satisfies WorkerRequest)
  })
}

/** Deletes a closed database. */
export async function deleteDatabaseFile(userId: number, fileIndex = 0): Promise<void> {
  const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
  await databases.removeEntry(fileNameOf(userId, fileIndex), { recursive: true })
}

/** Workers that have locked a database file */
const lockingWorkers = new Set<Worker>()

// Browsers may keep a page after the user has left it, to show it again at once. With its worker, it would keep the
// database locked, and no other page could open it.
addEventListener('pagehide', ({ persisted }) => persisted && lockingWorkers.forEach(worker => worker.terminate()))
addEventListener('pageshow', ({ persisted }) => persisted && lockingWorkers.size && location.reload())

/** Opens a database file in a worker of its own. Retries as long as SQLite can't be loaded. */
async function openInWorker(userId: number, fileIndex: number, firstPage?: string): Promise<Driver> {
  const worker = getUnusedDatabaseWorker()
  const callWorker = createWorkerClient(worker)
  lockingWorkers.add(worker)
  const endWorker = () => {
    worker.terminate()
    lockingWorkers.delete(worker)
  }
  try {
    setDatabaseLocation(userId, await callWorker('open', fileNameOf(userId, fileIndex), hasDatabaseFile(userId), firstPage))
  }
  catch (error) {
    endWorker()
    if (!(error instanceof EngineMissing))
      throw error
    await prepareWorkerRetry()
    return openInWorker(userId, fileIndex, firstPage)
  }
  const control = (sql: string) => () => callWorker<WriteResult>('batch', [{ sql }], false)
  return {
    all: (sql, values) => callWorker('all', sql, values),
    batch: (statements, needsTransaction) => callWorker('batch', statements, needsTransaction),
    begin: control('BEGIN IMMEDIATE'),
    commit: control('COMMIT'),
    rollback: control('ROLLBACK'),
    close: () => callWorker<void>('close').finally(endWorker),
  }
}

/**
 * Opens a user's database file in the browser's private file system, with SQLite in a worker. In private windows, which
 * have no such files, the database is kept in memory. With `firstPage`, reads a damaged file by replacing its
 * beginning.
 */
export async function openDatabaseFile(userId: number, fileIndex = 0, firstPage?: string): Promise<Database> {
  // The server can't restore all messages, so the browser mustn't delete the database when space runs low.
  navigator.storage?.persist?.().catch(() => {})
  return createDatabaseFromDriver(userId, await reopenAfterDiskErrors(() => openInWorker(userId, fileIndex, firstPage)))
}
