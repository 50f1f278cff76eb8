import type { Database, OpenDatabase } from '../database'
import type { Id } from '@/common/ids'
import { getItem, removeItem, setItem } from '@/store/cache'
import { damagedDatabaseOf } from '../connection'
import { DatabaseBusy, DatabaseDamaged, toDatabaseError } from '../database'
import { copyReadableData } from './copyReadableData'
import { prepareTables } from './prepareTables'

declare module '@/store/cache' {
  interface StoredValues {
    /** State of a user's database files */
    [files: `${Id}_FILES`]: {
      /** The number of damaged files that were replaced */
      aside: number
      /** The current file is damaged and will be replaced at the next start. */
      damaged?: boolean
      /** Chats were lost and haven't been reloaded from the server yet. */
      lost?: boolean
    }
  }
}

export const fileStateOf = (userId: number) => getItem(`${userId}_FILES`) ?? { aside: 0 }

export const markDamaged = (userId: number) => setItem(`${userId}_FILES`, { ...fileStateOf(userId), damaged: true })

interface Opened {
  database: Database
  isNew: boolean
  aside: number
}

/** If this many files seem damaged, the device itself can't read. */
const MAX_ATTEMPTS = 3

/** Opens the file with this index, or the next one that isn't damaged. */
async function openIntact(userId: number, aside: number, open: OpenDatabase, tries = 1): Promise<Opened> {
  let database: Database | undefined
  try {
    database = await open(userId, aside)
    return { database, isNew: await prepareTables(database), aside }
  }
  catch (error) {
    await database?.close()
    if (tries === MAX_ATTEMPTS || !(toDatabaseError(error) instanceof DatabaseDamaged))
      throw error
    console.error('database', error)
    return openIntact(userId, aside + 1, open, tries + 1)
  }
}

/** Opens a damaged file, if necessary with the first page of the new one. */
async function openDamaged(userId: number, aside: number, open: OpenDatabase, newDatabase: Database): Promise<Database> {
  const [{ page }] = await newDatabase.all<{ page: string }>('SELECT hex(data) AS page FROM sqlite_dbpage WHERE pgno = 1').catch(() => [{ page: undefined }])
  let database: Database | undefined
  try {
    database = await open(userId, aside)
    await database.all('SELECT name FROM sqlite_master')
    return database
  }
  catch (error) {
    await database?.close()
    if (!page)
      throw error
    return open(userId, aside, page)
  }
}

async function recoverData(userId: number, aside: number, open: OpenDatabase, newDatabase: Database): Promise<void> {
  try {
    const former = await openDamaged(userId, aside, open, newDatabase)
    await copyReadableData(former, newDatabase).finally(former.close)
  }
  catch (error) {
    // Another tab is still writing to the file.
    if (error instanceof DatabaseBusy) {
      await newDatabase.close()
      throw error
    }
    console.error('rescue', error)
  }
}

/**
 * Opens a user's database and updates its tables. A damaged file is replaced by a new one with all data that can still
 * be read.
 */
export async function openOrRepair(userId: number, open: OpenDatabase): Promise<Database> {
  const { aside: former, damaged: isDamaged } = fileStateOf(userId)
  const { database, isNew, aside } = await openIntact(userId, isDamaged ? former + 1 : former, open)
  if (aside > former)
    await recoverData(userId, former, open, database)
  // If the browser or phone has deleted the file, the mark that contacts are loaded is outdated.
  if (aside > former || (isNew && getItem(`${userId}_FILLED`))) {
    setItem(`${userId}_FILES`, { aside, lost: true })
    removeItem(`${userId}_FILLED`)
    damagedDatabaseOf.value = undefined
  }
  return database
}
