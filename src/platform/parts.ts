import { onPhone } from './shell'
import { getStorage, setStorage } from './storage'

/** The first page has the line to itself. */
const REST_MS = 20_000

const AT_ONCE = 4

/** Which version's parts this browser has. Every change of a part changes this file's address. */
const KEY = 'parts'
const version = import.meta.url

/** Brings the rest of the app into the browser's store: a page that is first opened without a connection opens all the same. */
async function fetchParts(): Promise<void> {
  const list = await fetch(`${import.meta.env.BASE_URL}parts.json`)
  const parts: string[] = await list.json()
  const next = async (): Promise<void> => {
    const part = parts.pop()
    if (!part)
      return
    await (await fetch(import.meta.env.BASE_URL + part, { priority: 'low' })).blob()
    return next()
  }
  await Promise.all(Array.from({ length: AT_ONCE }, next))
  setStorage(KEY, version)
}

/** Phones have all parts. Who saves data gets each with its page. */
export function fetchPartsLater(): void {
  const { connection } = navigator as Navigator & { connection?: { saveData?: boolean } }
  if (import.meta.env.PROD && !onPhone && !connection?.saveData && getStorage(KEY) !== version)
    setTimeout(() => fetchParts().catch(error => console.debug('parts', error)), REST_MS)
}
