import { isNativeApp } from './platform'

declare global {
  interface Window {
    /** Tells `index.html`, which handles missing scripts before, that this module has taken over. */
    hasStarted?: boolean
  }
}

const RETRY_DELAY_MS = 1000

/** Browsers' messages for a script that couldn't be loaded, as opposed to errors inside it */
const NOT_LOADED = /dynamically imported module|Importing a module script failed|Unable to preload CSS/

/** The static imports of a built script */
const IMPORTS = /(?:from|import)\s*["'](\.\/[^"']+)/g

/** URLs of scripts that would be missing after a reload */
const missingUrls = new Set<string>()
const fetched = new Set<string>()

const isHtml = (text: string) => text.trimStart().startsWith('<')

async function fetchText(url: string, cache: RequestCache): Promise<string> {
  const response = await fetch(url, { cache })
  const text = await response.text()
  if (!response.ok)
    throw new Error(`${response.status} ${url}`)
  return text
}

/** Whether the server has a newer version of the app. Rejects if it can't be reached. */
async function isReplaced(): Promise<boolean> {
  const served = await fetchText(import.meta.env.BASE_URL, 'reload')
  const own = document.querySelector('script[type=module][src]')?.getAttribute('src')
  if (!served.includes('type="module"'))
    throw new Error('a proxy has answered')
  return !!own && !served.includes(own)
}

/** Updates a script in the browser's cache, which may contain a proxy's error page instead. Rejects unless it is available. */
async function refreshCache(url: string): Promise<string> {
  const cached = await fetchText(url, 'no-cache')
  const source = isHtml(cached) ? await fetchText(url, 'reload') : cached
  if (isHtml(source))
    throw new Error(`a proxy has answered for ${url}`)
  return source
}

/** Downloads a script into the browser's cache for the next reload, and adds its imports to `missingUrls`. */
async function fetchScript(url: string): Promise<void> {
  const source = await refreshCache(url)
  fetched.add(url)
  missingUrls.delete(url)
  const imported = [...source.matchAll(IMPORTS)].map(([, name]) => new URL(name, url).href)
  imported.filter(one => !fetched.has(one)).forEach(one => missingUrls.add(one))
}

const pause = () => new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
const never = <T>() => new Promise<T>(() => {})

/** Resolves when a reload would help; true if a new version was released. */
async function waitUntilAvailable(): Promise<boolean> {
  for (;;) {
    try {
      if (await isReplaced())
        return true
      while (missingUrls.size)
        await Promise.all([...missingUrls].map(fetchScript))
      return false
    }
    catch {
      await pause()
    }
  }
}

let available: Promise<boolean> | undefined
let report = (_available: Promise<boolean>, _isByTap: boolean): unknown => undefined

/**
 * Calls the listener when a script couldn't be loaded, with a promise that resolves when reloading would help, and
 * whether the user has just tapped something. Retrying the import is useless, because Chromium remembers the failure
 * until the next reload. Phone apps contain all scripts.
 */
export function onMissingScript(listener: typeof report): void {
  if (isNativeApp)
    return
  report = listener
  window.hasStarted = true
  window.addEventListener('vite:preloadError', ({ payload }) => {
    if (!NOT_LOADED.test(payload.message))
      return
    const [url] = /https?:\S+/.exec(payload.message) ?? []
    if (url)
      missingUrls.add(url)
    report(available ??= waitUntilAvailable().finally(() => available = undefined), !!navigator.userActivation?.isActive)
  })
}

/** Waits for a script that the app can't work without. If it is missing, never settles, because the page will be reloaded. */
export const waitForScript = <Module>(script: Promise<Module>): Promise<Module> => script.catch((error) => {
  if (!isNativeApp && NOT_LOADED.test(String(error)))
    return never<Module>()
  throw error
})

async function refreshWorkers(): Promise<void> {
  const parts: string[] = JSON.parse(await fetchText(`${import.meta.env.BASE_URL}parts.json`, 'no-cache'))
  await Promise.all(parts.filter(part => /worker|\.wasm$/.test(part)).map(part => refreshCache(import.meta.env.BASE_URL + part)))
}

/** Waits before retrying to load a worker. Unlike imports, workers can be loaded again without reloading the page. */
export async function waitToRetryWorker(): Promise<void> {
  await pause()
  await refreshWorkers().catch(() => {})
  if (await isReplaced().catch(() => false)) {
    report(Promise.resolve(true), false)
    await never()
  }
}
