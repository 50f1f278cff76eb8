import { isNativeApp } from './platform'

/**
 * Synchronous key-value storage. Browsers use `localStorage`. On phones, `openStorage` loads everything into memory,
 * and changes are written in the background: tokens to the system's secure storage, everything else to the app's
 * preferences.
 */
const SECRET_KEYS = new Set(['accessToken', 'userAll', 'openTokens', 'kvt_token'])

/** Key that marks the app as installed, written at the first start */
const INSTALLED_KEY = 'installed'

interface PersistentStorage {
  read(): Promise<Map<string, string>>
  write(key: string, text: string): Promise<unknown>
  remove(key: string): Promise<unknown>
}

let notifyFull = () => {}
/** Sets the listener that is called when a value can't be saved because the storage is full. */
export function onStorageFull(listener: () => void): void {
  notifyFull = listener
}

/** Asks the browser not to delete the app's data when space runs low, because messages are stored nowhere else. */
export async function requestPersistentStorage(): Promise<void> {
  if (!isNativeApp && !await navigator.storage?.persisted())
    await navigator.storage?.persist()
}

let memory: Map<string, string> | undefined
let persistent: PersistentStorage | undefined
let pendingWrites = Promise.resolve()

async function openPhoneStorage(): Promise<PersistentStorage> {
  const [{ Preferences }, { KeychainAccess, SecureStorage }] = await Promise.all([
    import('@capacitor/preferences'),
    import('@aparajita/capacitor-secure-storage'),
  ])
  // Tokens are excluded from backups but readable while the phone is locked; otherwise the app would sign out.
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.afterFirstUnlockThisDeviceOnly)
  // An iPhone's secure storage survives uninstalling, so clear it on a new installation.
  if ((await Preferences.get({ key: INSTALLED_KEY })).value === null) {
    await SecureStorage.clear()
    await Preferences.set({ key: INSTALLED_KEY, value: 'yes' })
  }
  return {
    async read() {
      const found = new Map<string, string>()
      const { keys } = await Preferences.keys()
      await Promise.all(keys.filter(key => key !== INSTALLED_KEY).map(async (key) => {
        const { value } = await Preferences.get({ key })
        if (value !== null)
          found.set(key, value)
      }))
      for (const key of SECRET_KEYS) {
        // Values restored from another phone can't be decrypted, so the user must sign in again.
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

/** Loads the storage. Must finish before the first read. */
export async function openStorage(): Promise<void> {
  if (!isNativeApp || memory)
    return
  persistent = await openPhoneStorage()
  memory = await persistent.read()
}

/** Queues a write, so that writes are saved in order. */
function enqueueWrite(write: () => Promise<unknown>): void {
  pendingWrites = pendingWrites.then(async () => {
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
      notifyFull()
      throw error
    }
  }
  memory.set(key, text)
  enqueueWrite(() => persistent!.write(key, text))
}

/** Calls `changed` when another tab has changed this key. */
export function onChangeInOtherTab(key: string, changed: () => void): void {
  window.addEventListener('storage', event => event.key === key && changed())
}

export function removeStorage(key: string): void {
  if (!memory)
    return localStorage.removeItem(key)
  memory.delete(key)
  enqueueWrite(() => persistent!.remove(key))
}

export function storedKeys(): string[] {
  return memory ? [...memory.keys()] : Array.from({ length: localStorage.length }, (_, place) => localStorage.key(place)!)
}
