import { isNativeApp } from './platform'

declare global {
  interface Window {
    /** Set once this module handles missing scripts; until then, `index.html` does. */
    hasStarted?: boolean
  }
}

const RETRY_DELAY_MS = 1000

/** Matches browsers' messages for a script that couldn't be loaded, but not those for errors inside a script. */
const NOT_LOADED = /dynamically imported module|Importing a module script failed|Unable to preload CSS/

/** Matches the static imports in the code of a built script. */
const IMPORTS = /(?:from|import)\s*["'](\.\/[^"']+)/g

/** URLs of scripts that aren't in the browser's cache yet; a reload would miss them again. */
const missingUrls = new Set<string>()
const fetchedUrls = new Set<string>()

const isHtml = (text: string) => text.trimStart().startsWith('<')

async function fetchText(url: string, cache: RequestCache): Promise<string> {
  const response = await fetch(url, { cache })
  const text = await response.text()
  if (!response.ok)
    throw new Error(`${response.status} ${url}`)
  return text
}

/** Whether the server has a newer version of the app. Rejects if it can't be reached. */
async function hasNewVersion(): Promise<boolean> {
  const servedPage = await fetchText(import.meta.env.BASE_URL, 'reload')
  const ownScript = document.querySelector('script[type=module][src]')?.getAttribute('src')
  if (!servedPage.includes('type="module"'))
    throw new Error('a proxy has answered')
  return !!ownScript && !servedPage.includes(ownScript)
}

/**
 * Loads a script into the browser's cache, which may contain a proxy's error page instead, and returns the script's
 * source text. Rejects if the script isn't available.
 */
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
  fetchedUrls.add(url)
  missingUrls.delete(url)
  const imported = [...source.matchAll(IMPORTS)].map(([, name]) => new URL(name, url).href)
  imported.filter(one => !fetchedUrls.has(one)).forEach(one => missingUrls.add(one))
}

const waitBeforeRetry = () => new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
const never = <T>() => new Promise<T>(() => {})

/**
 * Tries again until a reload would load all missing scripts. Returns true if that is because a new version was
 * released.
 */
async function waitUntilAvailable(): Promise<boolean> {
  for (;;) {
    try {
      if (await hasNewVersion())
        return true
      while (missingUrls.size)
        await Promise.all([...missingUrls].map(fetchScript))
      return false
    }
    catch {
      await waitBeforeRetry()
    }
  }
}

let available: Promise<boolean> | undefined
let notifyListener = (_available: Promise<boolean>, _isByTap: boolean): unknown => undefined

/**
 * Calls the listener when a script couldn't be loaded, with a promise that resolves when reloading the page would help,
 * and whether the user has just tapped something. Importing the script again is useless, because some browsers remember
 * the failure until the page is reloaded. Never happens in phone apps, which contain all scripts.
 */
export function onMissingScript(listener: typeof notifyListener): void {
  if (isNativeApp)
    return
  notifyListener = listener
  window.hasStarted = true
  window.addEventListener('vite:preloadError', ({ payload }) => {
    if (!NOT_LOADED.test(payload.message))
      return
    const [url] = /https?:\S+/.exec(payload.message) ?? []
    if (url)
      missingUrls.add(url)
    notifyListener(available ??= waitUntilAvailable().finally(() => available = undefined), !!navigator.userActivation?.isActive)
  })
}

/**
 * Waits for an imported script that the app can't work without. If the script couldn't be loaded, the promise stays
 * pending, because the page will be reloaded.
 */
export const awaitScriptOrPageReload = <Module>(script: Promise<Module>): Promise<Module> => script.catch((error) => {
  if (!isNativeApp && NOT_LOADED.test(String(error)))
    return never<Module>()
  throw error
})

async function refreshWorkers(): Promise<void> {
  const parts: string[] = JSON.parse(await fetchText(`${import.meta.env.BASE_URL}parts.json`, 'no-cache'))
  await Promise.all(parts.filter(part => /worker|\.wasm$/.test(part)).map(part => refreshCache(import.meta.env.BASE_URL + part)))
}

/**
 * To be called before a worker that couldn't be loaded is started again, which needs no reload of the page. Waits a
 * second and updates the workers in the browser's cache. If there is a new version of the app, reports it to the
 * listener of `onMissingScript` and stays pending, because the page will be reloaded.
 */
export async function prepareWorkerRetry(): Promise<void> {
  await waitBeforeRetry()
  await refreshWorkers().catch(() => {})
  if (await hasNewVersion().catch(() => false)) {
    notifyListener(Promise.resolve(true), false)
    await never()
  }
}
