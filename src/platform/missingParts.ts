import { onPhone } from './shell'

declare global {
  interface Window {
    /** Tells `index.html`, which mends what is missing before, that missing parts are reported here. */
    hasStarted?: boolean
  }
}

const RETRY_DELAY_MS = 1000

/** What browsers say about a part that didn't arrive; an error inside a part reads differently. */
const NOT_LOADED = /dynamically imported module|Importing a module script failed|Unable to preload CSS/

/** The static imports of a built part */
const IMPORTS = /(?:from|import)\s*["'](\.\/[^"']+)/g

/** Addresses of the parts that a reload would lack */
const missing = new Set<string>()
const fetched = new Set<string>()

const isHtml = (text: string) => text.trimStart().startsWith('<')

async function fetchText(url: string, cache: RequestCache): Promise<string> {
  const response = await fetch(url, { cache })
  const text = await response.text()
  if (!response.ok)
    throw new Error(`${response.status} ${url}`)
  return text
}

/** Whether the server now serves another version than the one that runs in this page; rejects when it can't be reached. */
async function isReplaced(): Promise<boolean> {
  const served = await fetchText(import.meta.env.BASE_URL, 'reload')
  const own = document.querySelector('script[type=module][src]')?.getAttribute('src')
  if (!served.includes('type="module"'))
    throw new Error('a proxy has answered')
  return !!own && !served.includes(own)
}

/** The browser may have stored a proxy's page as this part: only another whole answer replaces it. */
async function refresh(url: string): Promise<string> {
  const known = await fetchText(url, 'no-cache')
  const source = isHtml(known) ? await fetchText(url, 'reload') : known
  if (isHtml(source))
    throw new Error(`a proxy has answered for ${url}`)
  return source
}

/** Fetches a part, so that the browser has it after a reload. What it imports may be missing, too. */
async function fetchPart(url: string): Promise<void> {
  const source = await refresh(url)
  fetched.add(url)
  missing.delete(url)
  const imported = [...source.matchAll(IMPORTS)].map(([, name]) => new URL(name, url).href)
  imported.filter(one => !fetched.has(one)).forEach(one => missing.add(one))
}

const pause = () => new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
const never = <T>() => new Promise<T>(() => {})

/** Resolves when a reload would bring the missing parts; true when a new version has replaced them. */
async function untilAvailable(): Promise<boolean> {
  for (;;) {
    try {
      if (await isReplaced())
        return true
      while (missing.size)
        await Promise.all([...missing].map(fetchPart))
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
 * Calls the listener when a part of the app couldn't be loaded, with what resolves as soon as a reload would bring it,
 * and whether the user has just tapped for it. Every `import()` of the built app reports its failure here. Trying again
 * doesn't help: Chromium remembers the failure until the page is reloaded. Phones have all parts.
 */
export function onMissingPart(listener: typeof report): void {
  if (onPhone)
    return
  report = listener
  window.hasStarted = true
  window.addEventListener('vite:preloadError', ({ payload }) => {
    if (!NOT_LOADED.test(payload.message))
      return
    const [url] = /https?:\S+/.exec(payload.message) ?? []
    if (url)
      missing.add(url)
    report(available ??= untilAvailable().finally(() => available = undefined), !!navigator.userActivation?.isActive)
  })
}

/** For parts without which nothing goes on: a missing one never rejects, since the page is about to be reloaded. */
export const untilLoaded = <Part>(part: Promise<Part>): Promise<Part> => part.catch((error) => {
  if (!onPhone && NOT_LOADED.test(String(error)))
    return never<Part>()
  throw error
})

async function refreshWorkers(): Promise<void> {
  const parts: string[] = JSON.parse(await fetchText(`${import.meta.env.BASE_URL}parts.json`, 'no-cache'))
  await Promise.all(parts.filter(part => /worker|\.wasm$/.test(part)).map(part => refresh(import.meta.env.BASE_URL + part)))
}

/** For what can be loaded again without a reload, as workers can: resolves when it is time for the next try. */
export async function nextTry(): Promise<void> {
  await pause()
  await refreshWorkers().catch(() => {})
  if (await isReplaced().catch(() => false)) {
    report(Promise.resolve(true), false)
    await never()
  }
}
