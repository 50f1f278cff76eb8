import type { Database, OpenDatabase } from './database'
import { shallowRef } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { waitForScript } from '@/platform/missingScripts'
import { isNativeApp } from '@/platform/platform'
import { DatabaseClosed, toDatabaseError } from './database'
import { fileStateOf, openOrRepair } from './upkeep/openOrRepair'

/** The signed-in user's database; undefined until it is open */
export const currentDatabase = shallowRef<Database>()
/** Whether the last attempt to open a database has failed */
export const hasFailedToOpen = shallowRef(false)
/** Runs opening and closing one after the other. */
const enqueue = createQueue()

const loadDriver = () => isNativeApp ? import('./drivers/phone') : waitForScript(import('./drivers/browser'))
const openWithDriver: OpenDatabase = async (...file) => (await loadDriver()).open(...file)

async function closeCurrent(): Promise<void> {
  const database = currentDatabase.value
  currentDatabase.value = undefined
  await database?.close()
}

/**
 * Opens the signed-in user's database. Rejects with `DatabaseBusy` if another tab has opened it, and with
 * `DatabaseFull` if the storage is full.
 */
export function initDb(userId: number, open = openWithDriver): Promise<Database> {
  return enqueue(async () => {
    if (currentDatabase.value?.userId === userId && !currentDatabase.value.closed)
      return currentDatabase.value
    await closeCurrent()
    hasFailedToOpen.value = false
    try {
      currentDatabase.value = await openOrRepair(userId, open)
      return currentDatabase.value
    }
    catch (error) {
      hasFailedToOpen.value = true
      throw toDatabaseError(error)
    }
  })
}

/** Closes the current database without deleting it. */
export function terminate(): Promise<void> {
  return enqueue(closeCurrent)
}

/** Deletes all database files of a cancelled account. */
export function deleteDatabases(userId: number): Promise<void> {
  return enqueue(async () => {
    if (currentDatabase.value?.userId === userId)
      await closeCurrent()
    const { deleteUserDatabase } = await loadDriver()
    const files = Array.from({ length: fileStateOf(userId).aside + 1 }, (_, aside) => deleteUserDatabase(userId, aside))
    await Promise.all(files)
  })
}

/**
 * Returns the signed-in user's database. Long-running work must keep this reference, so that it can't write into the
 * next account's database.
 */
export function database(): Database {
  if (!currentDatabase.value || currentDatabase.value.closed)
    throw new DatabaseClosed('Nobody is signed in')
  return currentDatabase.value
}
