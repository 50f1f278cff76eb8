import { onPhone } from '@/platform/shell'
import { getItem } from '@/store/cache'

const start = () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })

/** The engine takes the longest of all: for a signed-in user it starts with the script, beside everything else. */
let started = !onPhone && getItem('user') ? start() : undefined

/** A worker that holds no database yet */
export function takeWorker(): Worker {
  const worker = started ?? start()
  started = undefined
  return worker
}
