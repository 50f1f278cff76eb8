import { isNativeApp } from './platform'
import { getStorage, setStorage } from './storage'

/** Delay after the start, so that the first page loads without competition */
const PRELOAD_DELAY_MS = 20_000

/** Storage key of the version whose scripts are cached. This file's URL changes with every version. */
const KEY = 'parts'
const version = import.meta.url

/**
 * Downloads all scripts of the app into the browser's cache, so that every page opens offline. Runs in a worker,
 * because hundreds of requests would slow down the page.
 */
function preloadScripts(): void {
  const worker = new Worker(new URL('./preloadWorker.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data: hasAll }: MessageEvent<boolean>) => {
    worker.terminate()
    if (hasAll)
      setStorage(KEY, version)
  }
  worker.postMessage(new URL(import.meta.env.BASE_URL, location.href).href)
}

/** Phone apps contain all scripts. Not done in data-saving mode. */
export function preloadScriptsLater(): void {
  const { connection } = navigator as Navigator & { connection?: { saveData?: boolean } }
  if (import.meta.env.PROD && !isNativeApp && !connection?.saveData && getStorage(KEY) !== version)
    setTimeout(preloadScripts, PRELOAD_DELAY_MS)
}
