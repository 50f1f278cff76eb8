import type { Changes, Database } from './engine'
import type { Answer, Question, Work } from './worker'
import { openDatabase } from './connection'
import { DatabaseBusy } from './engine'

/** Asks the worker by the names of its work; answers may come in any order. */
function talkTo(worker: Worker) {
  const waiting = new Map<number, { resolve: (result: never) => void, reject: (error: Error) => void }>()
  let last = 0

  worker.onmessage = ({ data: { id, result, error } }: MessageEvent<Answer>) => {
    const { resolve, reject } = waiting.get(id)!
    waiting.delete(id)
    if (error)
      reject(error.name === 'DatabaseBusy' ? new DatabaseBusy() : new Error(error.message))
    else
      resolve(result as never)
  }
  worker.onerror = ({ message }) => {
    waiting.forEach(({ reject }) => reject(new Error(message || 'The database engine could not start')))
    waiting.clear()
  }

  return <Result>(name: keyof Work, ...given: unknown[]) => new Promise<Result>((resolve, reject) => {
    const id = ++last
    waiting.set(id, { resolve, reject })
    worker.postMessage({ id, name, given } satisfies Question)
  })
}

/** SQLite in a worker, on the browser's private file system. */
export async function open(userId: number): Promise<Database> {
  // What is acknowledged stands only here: the browser mustn't clear it when space gets short.
  navigator.storage?.persist?.().catch(() => {})
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  const ask = talkTo(worker)
  try {
    await ask('open', userId)
  }
  catch (error) {
    worker.terminate()
    throw error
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
