import { onPhone } from '@/platform/shell'
import { getItem } from '@/store/cache'

let started: Worker | undefined

function start(): Worker {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  // Nobody listens yet when the script doesn't arrive: whoever takes the worker starts another one.
  worker.onerror = () => {
    if (started === worker)
      started = undefined
  }
  return worker
}

/** The engine takes the longest of all: for a signed-in user it starts beside everything else. */
export function startEngine(): void {
  if (!onPhone && getItem('user'))
    started ??= start()
}

/** A worker that holds no database yet */
export function takeWorker(): Worker {
  const worker = started ?? start()
  started = undefined
  return worker
}
