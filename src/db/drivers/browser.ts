import type { Changes, Database } from '../engine'
import type { Answer, Question, Work } from './worker'
import { nextTry } from '@/platform/missingParts'
import { openDatabase } from '../connection'
import { DatabaseBusy, EngineMissing, fileOf } from '../engine'
import { takeWorker } from './engineWorker'

const ERRORS = { DatabaseBusy, EngineMissing }

/** Asks the worker by the names of its work; answers may come in any order. */
function talkTo(worker: Worker) {
  const waiting = new Map<number, { resolve: (result: never) => void, reject: (error: Error) => void, rows: unknown[] }>()
  let last = 0

  worker.onmessage = ({ data: { id, rows, result, error } }: MessageEvent<Answer>) => {
    const { resolve, reject, rows: ahead } = waiting.get(id)!
    if (rows)
      return void ahead.push(...rows)
    waiting.delete(id)
    if (error)
      reject(new (ERRORS[error.name as keyof typeof ERRORS] ?? Error)(error.message))
    else
      resolve((ahead.length ? [...ahead, ...result as unknown[]] : result) as never)
  }
  worker.onerror = ({ message }) => {
    // Only a script that has arrived can say what is wrong with it.
    waiting.forEach(({ reject }) => reject(message ? new Error(message) : new EngineMissing('The worker could not be loaded')))
    waiting.clear()
  }

  return <Result>(name: keyof Work, ...given: unknown[]) => new Promise<Result>((resolve, reject) => {
    const id = ++last
    waiting.set(id, { resolve, reject, rows: [] })
    worker.postMessage({ id, name, given } satisfies Question)
  })
}

/** Removes a closed database for good. */
export async function erase(userId: number, aside = 0): Promise<void> {
  const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
  await databases.removeEntry(fileOf(userId, aside), { recursive: true })
}

/** SQLite in a worker, on the browser's private file system. A file that lacks a sound first page is read through the given one. */
export async function open(userId: number, aside = 0, firstPage?: string): Promise<Database> {
  // What is acknowledged stands only here: the browser mustn't clear it when space gets short.
  navigator.storage?.persist?.().catch(() => {})
  const worker = takeWorker()
  const ask = talkTo(worker)
  try {
    await ask('open', fileOf(userId, aside), firstPage)
  }
  catch (error) {
    worker.terminate()
    if (!(error instanceof EngineMissing))
      throw error
    await nextTry()
    return open(userId, aside, firstPage)
  }
  const control = (sql: string) => () => ask<Changes>('batch', [{ sql }], false)
  return openDatabase(userId, {
    all: (sql, values) => ask('all', sql, values),
    batch: (statements, alone) => ask('batch', statements, alone),
    begin: control('BEGIN IMMEDIATE'),
    commit: control('COMMIT'),
    rollback: control('ROLLBACK'),
    async close() {
      await ask('close')
      worker.terminate()
    },
  })
}
