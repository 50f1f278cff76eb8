import { onPhone } from './shell'

/**
 * Key-value storage that is read and written at once and survives restarts.
 * In a browser it is the page's own storage. On phones everything is read into memory by `openStorage`,
 * and each change is written on: tokens to the system's secure store, the rest to the app's preferences.
 */
const SECRET_KEYS = new Set(['accessToken', 'userAll', 'openTokens', 'kvt_token'])

/** Stands beside what the app keeps, from its first start on. */
const INSTALLED = 'installed'

interface Backing {
  read(): Promise<Map<string, string>>
  write(key: string, text: string): Promise<unknown>
  remove(key: string): Promise<unknown>
}

let tellFull = () => {}
/** Tells that something couldn't be kept for want of room. */
export function onStorageFull(listener: () => void): void {
  tellFull = listener
}

/** Browsers clear what they weren't asked to keep when room gets short, without a word. Messages are nowhere else. */
export async function keepForGood(): Promise<void> {
  if (!onPhone && !await navigator.storage?.persisted())
    await navigator.storage?.persist()
}

let memory: Map<string, string> | undefined
let backing: Backing | undefined
let writes = Promise.resolve()

async function phoneBacking(): Promise<Backing> {
  const [{ Preferences }, { KeychainAccess, SecureStorage }] = await Promise.all([
    import('@capacitor/preferences'),
    import('@aparajita/capacitor-secure-storage'),
  ])
  // Backups of the phone hold no tokens. One that is locked must give them all the same: without them the app would sign out.
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.afterFirstUnlockThisDeviceOnly)
  // The secure store of an iPhone outlives the app; whoever installs it anew begins anew.
  if ((await Preferences.get({ key: INSTALLED })).value === null) {
    await SecureStorage.clear()
    await Preferences.set({ key: INSTALLED, value: 'yes' })
  }
  return {
    async read() {
      const found = new Map<string, string>()
      const { keys } = await Preferences.keys()
      await Promise.all(keys.filter(key => key !== INSTALLED).map(async (key) => {
        const { value } = await Preferences.get({ key })
        if (value !== null)
          found.set(key, value)
      }))
      for (const key of SECRET_KEYS) {
        // What was sealed on another phone can't be opened here: its owner signs in again.
        const value = await SecureStorage.getItem(key).catch(() => null)
        if (value !== null)
          found.set(key, value)
      }
      return found
    },
    write: (key, value) => SECRET_KEYS.has(key) ? SecureStorage.setItem(key, value) : Preferences.set({ key, value }),
    remove: key => SECRET_KEYS.has(key) ? SecureStorage.removeItem(key) : Preferences.remove({ key }),
  }
}

/** Must have ended before the first read. */
export async function openStorage(): Promise<void> {
  if (!onPhone || memory)
    return
  backing = await phoneBacking()
  memory = await backing.read()
}

/** Writes reach the phone's store in the order in which they were made. */
function later(write: () => Promise<unknown>): void {
  writes = writes.then(async () => {
    await write()
  }).catch(error => console.error('storage', error))
}

export function getStorage<T>(key: string): T | undefined {
  const text = memory ? memory.get(key) : localStorage.getItem(key)
  if (text === null || text === undefined)
    return undefined
  try {
    return JSON.parse(text) as T
  }
  catch {
    return undefined
  }
}

export function setStorage(key: string, value: unknown): void {
  if (value === undefined)
    return removeStorage(key)
  const text = JSON.stringify(value)
  if (!memory) {
    try {
      return localStorage.setItem(key, text)
    }
    catch (error) {
      tellFull()
      throw error
    }
  }
  memory.set(key, text)
  later(() => backing!.write(key, text))
}

/** Tells when another tab of this browser has changed what is stored under the key. */
export function onOtherTab(key: string, changed: () => void): void {
  window.addEventListener('storage', event => event.key === key && changed())
}

export function removeStorage(key: string): void {
  if (!memory)
    return localStorage.removeItem(key)
  memory.delete(key)
  later(() => backing!.remove(key))
}

export function storedKeys(): string[] {
  return memory ? [...memory.keys()] : Array.from({ length: localStorage.length }, (_, place) => localStorage.key(place)!)
}
