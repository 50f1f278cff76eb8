import { watch } from 'vue'
import { indexPortion } from '@/data/search/textIndex'
import { current } from '@/db/session'
import { onWritten } from '@/db/written'

/** Messages are found without the index too: it is brought up to date when nothing else happens. */
const QUIET_MS = 3000
/** Pages that ask the database get their turn in between. */
const PAUSE_MS = 30

let timer: ReturnType<typeof setTimeout> | undefined

async function next(): Promise<void> {
  timer = undefined
  const db = current.value
  if (!db)
    return
  try {
    if (await indexPortion(db))
      later(PAUSE_MS)
  }
  catch (error) {
    // What is missing comes with the next message.
    if (!db.closed)
      console.error('text index', error)
  }
}

function later(ms: number): void {
  clearTimeout(timer)
  timer = setTimeout(next, ms)
}

/** Keeps the index of what was written up to date for as long as the app runs. */
export function keepIndex(): void {
  onWritten(tables => tables.has('Messages') && later(QUIET_MS))
  watch(current, () => later(QUIET_MS), { immediate: true })
}
