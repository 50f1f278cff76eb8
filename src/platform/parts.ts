import { onPhone } from './shell'
import { getStorage, setStorage } from './storage'

/** The first page has the line to itself. */
const REST_MS = 20_000

/** Which version's parts this browser has. Every change of a part changes this file's address. */
const KEY = 'parts'
const version = import.meta.url

/**
 * Brings the rest of the app into the browser's store: a page that is first opened without a connection opens all the same.
 * A worker does it, for hundreds of answers would make the page stumble.
 */
function fetchParts(): void {
  const worker = new Worker(new URL('./partsWorker.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data: hasAll }: MessageEvent<boolean>) => {
    worker.terminate()
    if (hasAll)
      setStorage(KEY, version)
  }
  worker.postMessage(new URL(import.meta.env.BASE_URL, location.href).href)
}

/** Phones have all parts. Who saves data gets each with its page. */
export function fetchPartsLater(): void {
  const { connection } = navigator as Navigator & { connection?: { saveData?: boolean } }
  if (import.meta.env.PROD && !onPhone && !connection?.saveData && getStorage(KEY) !== version)
    setTimeout(fetchParts, REST_MS)
}
