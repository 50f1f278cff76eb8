import type { Database } from './engine'
import { shallowRef } from 'vue'
import { turns } from '@/common/flow/turns'
import { onPhone } from '@/platform/shell'
import { removeItem } from '@/store/cache'
import { DatabaseClosed, namedError } from './engine'
import { prepareTables } from './upkeep/prepareTables'

export type OpenDatabase = (userId: number) => Promise<Database>

/** The signed-in user's database; nothing before it is open. Pages wait for it, and read anew when another takes its place. */
export const current = shallowRef<Database>()
/** The last try to open one has failed. */
export const cannotOpen = shallowRef(false)
/** Opening and closing never run into each other. */
const inTurn = turns()

const here = () => onPhone ? import('./phone') : import('./browser')
const openHere: OpenDatabase = async userId => (await here()).open(userId)

async function closeCurrent(): Promise<void> {
  const database = current.value
  current.value = undefined
  await database?.close()
}

async function openWhole(userId: number, open: OpenDatabase): Promise<Database> {
  const database = await open(userId)
  try {
    // A browser that needs room may clear the file and leave the mark that it holds the contacts.
    if (await prepareTables(database))
      removeItem(`${userId}_FILLED`)
    return database
  }
  catch (error) {
    await database.close()
    throw error
  }
}

/**
 * Opens the signed-in user's database and makes it the current one.
 * Rejects with `DatabaseBusy` while another tab has it open, with `DatabaseFull` when there is no room for it.
 */
export function initDb(userId: number, open = openHere): Promise<Database> {
  return inTurn(async () => {
    if (current.value?.userId === userId && !current.value.closed)
      return current.value
    await closeCurrent()
    cannotOpen.value = false
    try {
      current.value = await openWhole(userId, open)
      return current.value
    }
    catch (error) {
      cannotOpen.value = true
      throw namedError(error)
    }
  })
}

/** Closes the current database; the file stays. */
export function terminate(): Promise<void> {
  return inTurn(closeCurrent)
}

/** Closes the database of an account that has ended, and removes it from the device. */
export function eraseDb(userId: number): Promise<void> {
  return inTurn(async () => {
    if (current.value?.userId === userId)
      await closeCurrent()
    await (await here()).erase(userId)
  })
}

/** The signed-in user's database. Work keeps the one that it began with, so that it never writes into the next account's. */
export function database(): Database {
  if (!current.value || current.value.closed)
    throw new DatabaseClosed('Nobody is signed in')
  return current.value
}
