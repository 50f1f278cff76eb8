import { isNativeApp } from '@/platform/platform'
import { getItem } from '@/store/cache'

let started: Worker | undefined

function start(): Worker {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  // The script may fail to load before the worker is used; the next user then starts another one.
  worker.onerror = () => {
    if (started === worker)
      started = undefined
  }
  return worker
}

/** Starts the database worker early if a user is signed in, because loading SQLite takes longest. */
export function preloadEngine(): void {
  if (!isNativeApp && getItem('user'))
    started ??= start()
}

/** Returns a worker without an open database. */
export function getWorker(): Worker {
  const worker = started ?? start()
  started = undefined
  return worker
}
