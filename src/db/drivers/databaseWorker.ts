import { isNativeApp } from '@/platform/platform'
import { getItem } from '@/store/cache'

let preloadedWorker: Worker | undefined

function startWorker(): Worker {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  // If the script couldn't be loaded, this worker is useless: the next call must start another one.
  worker.onerror = () => {
    if (preloadedWorker === worker)
      preloadedWorker = undefined
  }
  return worker
}

/**
 * Starts the database worker before it is needed if a user is signed in, because loading SQLite takes longest. Phone
 * apps need no worker.
 */
export function preloadDatabaseWorker(): void {
  if (!isNativeApp && getItem('user'))
    preloadedWorker ??= startWorker()
}

/** Returns a new worker for each database; for the first one, the preloaded worker if there is one. */
export function getUnusedDatabaseWorker(): Worker {
  const worker = preloadedWorker ?? startWorker()
  preloadedWorker = undefined
  return worker
}
