import type { Database } from './engine'
import { turns } from '@/common/turns'
import { onPhone } from '@/platform/shell'
import { createTables } from './createTables'
import { DatabaseClosed } from './engine'

export type OpenDatabase = (userId: number) => Promise<Database>

let current: Database | undefined
/** Opening and closing never run into each other. */
const inTurn = turns()

const openHere: OpenDatabase = async (userId) => {
  const { open } = onPhone ? await import('./phone') : await import('./browser')
  return open(userId)
}

async function closeCurrent(): Promise<void> {
  const database = current
  current = undefined
  await database?.close()
}

/**
 * Opens the signed-in user's database and makes it the current one.
 * Rejects with `DatabaseBusy` while another tab has it open.
 */
export function initDb(userId: number, open = openHere): Promise<Database> {
  return inTurn(async () => {
    if (current?.userId === userId && !current.closed)
      return current
    await closeCurrent()
    const database = await open(userId)
    try {
      await createTables(database)
    }
    catch (error) {
      await database.close()
      throw error
    }
    current = database
    return database
  })
}

/** Closes the current database; the file stays. */
export function terminate(): Promise<void> {
  return inTurn(closeCurrent)
}

/** The signed-in user's database. Work keeps the one that it began with, so that it never writes into the next account's. */
export function database(): Database {
  if (!current || current.closed)
    throw new DatabaseClosed('Nobody is signed in')
  return current
}
