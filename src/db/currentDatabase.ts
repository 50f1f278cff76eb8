import type { Database, OpenDatabase } from './database'
import { shallowRef } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { awaitScriptOrPageReload } from '@/platform/missingScripts'
import { isNativeApp } from '@/platform/platform'
import { convertFullOrDamagedError, DatabaseClosed } from './database'
import { currentFileIndexOf, openOrRepair } from './upkeep/openOrRepair'

/** The signed-in user's database; undefined until it is open */
export const currentDatabase = shallowRef<Database>()
/** Whether the last attempt to open a database has failed */
export const hasFailedToOpen = shallowRef(false)
/** Opens, closes and deletes databases one after the other, so that quick account changes are safe. */
const enqueue = createQueue()

const loadDriver = () => isNativeApp ? import('./drivers/phone') : awaitScriptOrPageReload(import('./drivers/browser'))
const openWithDriver: OpenDatabase = async (...file) => (await loadDriver()).openDatabaseFile(...file)

async function closeCurrent(): Promise<void> {
  const previousDatabase = currentDatabase.value
  currentDatabase.value = undefined
  await previousDatabase?.close()
}

/**
 * Opens the signed-in user's database and closes any other. A damaged one is repaired. Rejects with `DatabaseBusy` if
 * another tab has opened it, and with `DatabaseFull` if the storage is full.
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
      throw convertFullOrDamagedError(error)
    }
  })
}

/** Closes the current database without deleting it. */
export function terminate(): Promise<void> {
  return enqueue(closeCurrent)
}

/** Closes and deletes a user's database, including damaged files that were replaced. For cancelled accounts. */
export function deleteUserDatabaseFiles(userId: number): Promise<void> {
  return enqueue(async () => {
    if (currentDatabase.value?.userId === userId)
      await closeCurrent()
    const { deleteDatabaseFile } = await loadDriver()
    const deletions = Array.from({ length: currentFileIndexOf(userId) + 1 }, (_, fileIndex) => deleteDatabaseFile(userId, fileIndex))
    await Promise.all(deletions)
  })
}

/**
 * Returns the signed-in user's open database; throws if there is none. Long-running work must keep this reference, so
 * that it can't write into the next account's database.
 */
export function database(): Database {
  if (!currentDatabase.value || currentDatabase.value.closed)
    throw new DatabaseClosed('Nobody is signed in')
  return currentDatabase.value
}
