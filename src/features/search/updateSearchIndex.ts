import { watch } from 'vue'
import { indexNextBatch } from '@/data/search/textIndex'
import { currentDatabase } from '@/db/currentDatabase'
import { onAnyTableChanged } from '@/db/tableChanges'

/**
 * How long messages must remain unchanged before the index is updated. Search also works with an outdated index, so
 * this isn't urgent.
 */
const IDLE_DELAY_MS = 3000
/** Pause between batches, so that pages can use the database meanwhile */
const PAUSE_MS = 30

let timer: ReturnType<typeof setTimeout> | undefined

async function runNextBatch(): Promise<void> {
  timer = undefined
  const db = currentDatabase.value
  if (!db)
    return
  try {
    if (await indexNextBatch(db))
      schedule(PAUSE_MS)
  }
  catch (error) {
    // Doesn't retry now: the next change of the messages triggers another attempt.
    if (!db.closed)
      console.error('text index', error)
  }
}

function schedule(ms: number): void {
  clearTimeout(timer)
  timer = setTimeout(runNextBatch, ms)
}

/** Keeps the full-text index of messages up to date while the app runs. */
export function startMessageIndexing(): void {
  onAnyTableChanged(tables => tables.has('Messages') && schedule(IDLE_DELAY_MS))
  watch(currentDatabase, () => schedule(IDLE_DELAY_MS), { immediate: true })
}
