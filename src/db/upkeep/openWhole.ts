import type { Database, OpenDatabase } from '../engine'
import type { Id } from '@/common/ids'
import { getItem, removeItem, setItem } from '@/store/cache'
import { damaged } from '../connection'
import { DatabaseBusy, DatabaseDamaged, namedError } from '../engine'
import { prepareTables } from './prepareTables'
import { rescue } from './rescue'

declare module '@/store/cache' {
  interface Stored {
    /** What became of a user's files on this device */
    [files: `${Id}_FILES`]: {
      /** So many were damaged and put aside. */
      aside: number
      /** Parts of the present one can't be read: the next start puts it aside. */
      damaged?: boolean
      /** Chats were lost with one, and haven't been fetched from the server yet. */
      lost?: boolean
    }
  }
}

export const filesOf = (userId: number) => getItem(`${userId}_FILES`) ?? { aside: 0 }

export const markDamaged = (userId: number) => setItem(`${userId}_FILES`, { ...filesOf(userId), damaged: true })

interface Opened {
  database: Database
  isNew: boolean
  aside: number
}

/** When so many files in a row seem damaged, it is the device that can't read. */
const MOST_TRIES = 3

/** Opens the file with this number, or the next one that isn't damaged. */
async function openSound(userId: number, aside: number, open: OpenDatabase, tries = 1): Promise<Opened> {
  let database: Database | undefined
  try {
    database = await open(userId, aside)
    return { database, isNew: await prepareTables(database), aside }
  }
  catch (error) {
    await database?.close()
    if (tries === MOST_TRIES || !(namedError(error) instanceof DatabaseDamaged))
      throw error
    console.error('database', error)
    return openSound(userId, aside + 1, open, tries + 1)
  }
}

/** The damaged file as far as it can be read; one that has lost its beginning is read through that of the new one. */
async function openDamaged(userId: number, aside: number, open: OpenDatabase, fresh: Database): Promise<Database> {
  const [{ page }] = await fresh.all<{ page: string }>('SELECT hex(data) AS page FROM sqlite_dbpage WHERE pgno = 1').catch(() => [{ page: undefined }])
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

async function save(userId: number, aside: number, open: OpenDatabase, fresh: Database): Promise<void> {
  try {
    const former = await openDamaged(userId, aside, open, fresh)
    await rescue(former, fresh).finally(former.close)
  }
  catch (error) {
    // Another tab still writes into it.
    if (error instanceof DatabaseBusy) {
      await fresh.close()
      throw error
    }
    console.error('rescue', error)
  }
}

/**
 * Opens the user's file with the tables of today. One that is damaged keeps nobody out: it stays where it is, and another
 * takes its place with all that could be saved.
 */
export async function openWhole(userId: number, open: OpenDatabase): Promise<Database> {
  const { aside: former, damaged: isDamaged } = filesOf(userId)
  const { database, isNew, aside } = await openSound(userId, isDamaged ? former + 1 : former, open)
  if (aside > former)
    await save(userId, former, open, database)
  // A browser or phone that clears a file itself leaves the mark that it holds the contacts.
  if (aside > former || (isNew && getItem(`${userId}_FILLED`))) {
    setItem(`${userId}_FILES`, { aside, lost: true })
    removeItem(`${userId}_FILLED`)
    damaged.value = undefined
  }
  return database
}
