import type { Database, OpenDatabase } from '../database'
import type { Id } from '@/common/ids'
import { getItem, removeItem, setItem } from '@/store/cache'
import { damagedDatabaseOf } from '../connection'
import { convertFullOrDamagedError, DatabaseBusy, DatabaseDamaged } from '../database'
import { copyReadableData } from './copyReadableData'
import { prepareTables } from './prepareTables'

declare module '@/store/cache' {
  interface StoredValues {
    /** What is known about a user's damaged database files and the recovery of their data */
    [files: `${Id}_FILES`]: {
      /** The number of damaged files that were replaced, which is also the index of the current file */
      aside: number
      /** The current file is damaged and will be replaced at the next start. */
      damaged?: boolean
      /** Chats were lost and haven't been reloaded from the server yet. */
      lost?: boolean
    }
  }
}

const getDamagedFilesRecord = (userId: number) => getItem(`${userId}_FILES`) ?? { aside: 0 }

export const markDatabaseDamaged = (userId: number) => setItem(`${userId}_FILES`, { ...getDamagedFilesRecord(userId), damaged: true })

/**
 * Returns the index of the user's current database file, which is also the number of damaged files that were replaced.
 */
export const currentFileIndexOf = (userId: number): number => getDamagedFilesRecord(userId).aside

/** Whether chats were lost and haven't been reloaded from the server yet */
export const hasLostChats = (userId: number): boolean => !!getDamagedFilesRecord(userId).lost

/** Removes the mark `lost`, but keeps `damaged`, which may have been set meanwhile. */
export const markLostChatsRestored = (userId: number): void => setItem(`${userId}_FILES`, { ...getDamagedFilesRecord(userId), lost: undefined })

interface OpenedFile {
  database: Database
  isNew: boolean
  aside: number
}

/** If this many files in a row seem damaged, the device itself can't read: give up instead of replacing more. */
const MAX_ATTEMPTS = 3

/** Opens a user's database file by its number and updates its tables. If it is damaged, tries the next number. */
async function openIntact(userId: number, fileIndex: number, open: OpenDatabase, tries = 1): Promise<OpenedFile> {
  let database: Database | undefined
  try {
    database = await open(userId, fileIndex)
    return { database, isNew: await prepareTables(database), aside: fileIndex }
  }
  catch (error) {
    await database?.close()
    if (tries === MAX_ATTEMPTS || !(convertFullOrDamagedError(error) instanceof DatabaseDamaged))
      throw error
    console.error('database', error)
    return openIntact(userId, fileIndex + 1, open, tries + 1)
  }
}

/** Opens a damaged file to read what is left. If its first page is damaged, uses that of the new database. */
async function openDamaged(userId: number, fileIndex: number, open: OpenDatabase, newDatabase: Database): Promise<Database> {
  const [{ page }] = await newDatabase.all<{ page: string }>('SELECT hex(data) AS page FROM sqlite_dbpage WHERE pgno = 1').catch(() => [{ page: undefined }])
  let database: Database | undefined
  try {
    database = await open(userId, fileIndex)
    await database.all('SELECT name FROM sqlite_master')
    return database
  }
  catch (error) {
    await database?.close()
    if (!page)
      throw error
    return open(userId, fileIndex, page)
  }
}

async function recoverData(userId: number, fileIndex: number, open: OpenDatabase, newDatabase: Database): Promise<void> {
  try {
    const damagedDatabase = await openDamaged(userId, fileIndex, open, newDatabase)
    await copyReadableData(damagedDatabase, newDatabase).finally(damagedDatabase.close)
  }
  catch (error) {
    // Another tab still uses the damaged file: fail now, so that its data is recovered at the next attempt.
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
  const { aside: previousIndex, damaged: isDamaged } = getDamagedFilesRecord(userId)
  const { database, isNew, aside: fileIndex } = await openIntact(userId, isDamaged ? previousIndex + 1 : previousIndex, open)
  if (fileIndex > previousIndex)
    await recoverData(userId, previousIndex, open, database)
  // A damaged file was replaced, or the browser or phone has deleted the file: contacts and chats must be loaded again.
  if (fileIndex > previousIndex || (isNew && getItem(`${userId}_FILLED`))) {
    setItem(`${userId}_FILES`, { aside: fileIndex, lost: true })
    removeItem(`${userId}_FILLED`)
    damagedDatabaseOf.value = undefined
  }
  return database
}
