import { isNativeApp } from './platform'
import { getStoredValue, setStoredValue } from './storage'

/** The delay after the start of the app, so that preloading doesn't slow down the first page */
const PRELOAD_DELAY_MS = 20_000

/**
 * Storage key of the version whose parts are all in the browser's cache. This file's URL identifies a version,
 * because it changes with each.
 */
const KEY = 'parts'
const version = import.meta.url

/**
 * Downloads all scripts, styles, icons and sounds of the app into the browser's cache, so that every page opens offline.
 * Runs in a worker, because hundreds of requests would slow down the page.
 */
function preloadParts(): void {
  const worker = new Worker(new URL('./preloadWorker.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data: hasAll }: MessageEvent<boolean>) => {
    worker.terminate()
    if (hasAll)
      setStoredValue(KEY, version)
  }
  worker.postMessage(new URL(import.meta.env.BASE_URL, location.href).href)
}

/**
 * Preloads the app's parts 20 seconds after the start, once for each version. Does nothing in phone apps, which contain
 * all of them, and in data-saving mode.
 */
export function preloadPartsLater(): void {
  const { connection } = navigator as Navigator & { connection?: { saveData?: boolean } }
  if (import.meta.env.PROD && !isNativeApp && !connection?.saveData && getStoredValue(KEY) !== version)
    setTimeout(preloadParts, PRELOAD_DELAY_MS)
}
