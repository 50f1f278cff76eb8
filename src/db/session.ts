import type { Database, OpenDatabase } from './engine'
import { shallowRef } from 'vue'
import { turns } from '@/common/flow/turns'
import { untilLoaded } from '@/platform/missingParts'
import { onPhone } from '@/platform/shell'
import { DatabaseClosed, namedError } from './engine'
import { filesOf, openWhole } from './upkeep/openWhole'

/** The signed-in user's database; nothing before it is open. Pages wait for it, and read anew when another takes its place. */
export const current = shallowRef<Database>()
/** The last try to open one has failed. */
export const cannotOpen = shallowRef(false)
/** Opening and closing never run into each other. */
const inTurn = turns()

const here = () => onPhone ? import('./drivers/phone') : untilLoaded(import('./drivers/browser'))
const openHere: OpenDatabase = async (...file) => (await here()).open(...file)

async function closeCurrent(): Promise<void> {
  const database = current.value
  current.value = undefined
  await database?.close()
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

/** Closes the database of an account that has ended, and removes it from the device, with what was put aside. */
export function eraseDb(userId: number): Promise<void> {
  return inTurn(async () => {
    if (current.value?.userId === userId)
      await closeCurrent()
    const { erase } = await here()
    const files = Array.from({ length: filesOf(userId).aside + 1 }, (_, aside) => erase(userId, aside))
    await Promise.all(files)
  })
}

/** The signed-in user's database. Work keeps the one that it began with, so that it never writes into the next account's. */
export function database(): Database {
  if (!current.value || current.value.closed)
    throw new DatabaseClosed('Nobody is signed in')
  return current.value
}
