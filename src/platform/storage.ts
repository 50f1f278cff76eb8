import { isNativeApp } from './platform'

/**
 * Keys whose values phones keep in the system's secure storage, because they contain tokens. All other values are in
 * the app's preferences, and in browsers everything is in `localStorage`. Phones load all values into memory at the
 * start, so that reading is synchronous.
 */
const SECRET_KEYS = new Set(['accessToken', 'userAll', 'openTokens', 'kvt_token'])

/** Key that is missing only after a new installation: the app then deletes tokens left by an earlier installation. */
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
  // Tokens stay out of backups, but can be read while the phone is locked: otherwise, an app started in the background
  // would sign out.
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.afterFirstUnlockThisDeviceOnly)
  // Uninstalling the app doesn't clear an iPhone's secure storage, so a new installation does.
  if ((await Preferences.get({ key: INSTALLED_KEY })).value === null) {
    await SecureStorage.clear()
    await Preferences.set({ key: INSTALLED_KEY, value: 'yes' })
  }
  return {
    async read() {
      const values = new Map<string, string>()
      const { keys } = await Preferences.keys()
      await Promise.all(keys.filter(key => key !== INSTALLED_KEY).map(async (key) => {
        const { value } = await Preferences.get({ key })
        if (value !== null)
          values.set(key, value)
      }))
      for (const key of SECRET_KEYS) {
        // Tokens from another phone's backup can't be decrypted. They count as missing, so the user must sign in again.
        const value = await SecureStorage.getItem(key).catch(() => null)
        if (value !== null)
          values.set(key, value)
      }
      return values
    },
    write: (key, value) => SECRET_KEYS.has(key) ? SecureStorage.setItem(key, value) : Preferences.set({ key, value }),
    remove: key => SECRET_KEYS.has(key) ? SecureStorage.removeItem(key) : Preferences.remove({ key }),
  }
}

/** Loads all stored values on phones. Must finish before the first value is read. */
export async function loadStoredValues(): Promise<void> {
  if (!isNativeApp || memory)
    return
  persistent = await openPhoneStorage()
  memory = await persistent.read()
}

/** Saves a change in the background, after all earlier changes. */
function enqueueWrite(write: () => Promise<unknown>): void {
  pendingWrites = pendingWrites.then(async () => {
    await write()
  }).catch(error => console.error('storage', error))
}

export function getStoredValue<T>(key: string): T | undefined {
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

export function setStoredValue(key: string, value: unknown): void {
  if (value === undefined)
    return removeStoredValue(key)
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

/** Calls `changed` when the app in another browser tab has changed the value of this key. */
export function onChangeInOtherTab(key: string, changed: () => void): void {
  window.addEventListener('storage', event => event.key === key && changed())
}

export function removeStoredValue(key: string): void {
  if (!memory)
    return localStorage.removeItem(key)
  memory.delete(key)
  enqueueWrite(() => persistent!.remove(key))
}

export function listStoredKeys(): string[] {
  return memory ? [...memory.keys()] : Array.from({ length: localStorage.length }, (_, place) => localStorage.key(place)!)
}
