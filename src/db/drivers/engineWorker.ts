import { onPhone } from '@/platform/shell'
import { getItem } from '@/store/cache'

const start = () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })

let started: Worker | undefined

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
