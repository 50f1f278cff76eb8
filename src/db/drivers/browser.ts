import type { Changes, Database } from '../database'
import type { WorkerFunctions, WorkerRequest, WorkerResponse } from './worker'
import { waitToRetryWorker } from '@/platform/missingScripts'
import { openDatabase } from '../connection'
import { DatabaseBusy, EngineMissing, fileNameOf } from '../database'
import { getWorker } from './engineWorker'

const ERRORS = { DatabaseBusy, EngineMissing }

/** Calls the worker's functions by name. Responses may arrive in any order. */
function createWorkerClient(worker: Worker) {
  const pendingCalls = new Map<number, { resolve: (result: never) => void, reject: (error: Error) => void, rows: unknown[] }>()
  let last = 0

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
    // Without a message, the script itself couldn't be loaded.
    pendingCalls.forEach(({ reject }) => reject(message ? new Error(message) : new EngineMissing('The worker could not be loaded')))
    pendingCalls.clear()
  }

  return <Result>(name: keyof WorkerFunctions, ...args: unknown[]) => new Promise<Result>((resolve, reject) => {
    const id = ++last
    pendingCalls.set(id, { resolve, reject, rows: [] })
    worker.postMessage({ id, name, args } satisfies WorkerRequest)
  })
}

/** Deletes a closed database. */
export async function deleteUserDatabase(userId: number, fileIndex = 0): Promise<void> {
  const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
  await databases.removeEntry(fileNameOf(userId, fileIndex), { recursive: true })
}

/**
 * Opens a user's database with SQLite in a worker, stored in the browser's private file system. With `firstPage`, reads
 * a damaged file by replacing its beginning.
 */
export async function open(userId: number, fileIndex = 0, firstPage?: string): Promise<Database> {
  // Confirmed messages exist only here, so the browser mustn't delete them when space runs low.
  navigator.storage?.persist?.().catch(() => {})
  const worker = getWorker()
  const callWorker = createWorkerClient(worker)
  try {
    await callWorker('open', fileNameOf(userId, fileIndex), firstPage)
  }
  catch (error) {
    worker.terminate()
    if (!(error instanceof EngineMissing))
      throw error
    await waitToRetryWorker()
    return open(userId, fileIndex, firstPage)
  }
  const control = (sql: string) => () => callWorker<Changes>('batch', [{ sql }], false)
  return openDatabase(userId, {
    all: (sql, values) => callWorker('all', sql, values),
    batch: (statements, alone) => callWorker('batch', statements, alone),
    begin: control('BEGIN IMMEDIATE'),
    commit: control('COMMIT'),
    rollback: control('ROLLBACK'),
    async close() {
      await callWorker('close')
      worker.terminate()
    },
  })
}
