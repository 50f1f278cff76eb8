import type { Id } from '@/common/ids'
import { getItem, setItem } from '@/store/cache'

declare module '@/store/cache' {
  interface StoredValues {
    /** Where this browser keeps the user's database: in private windows, which store no files, only in memory */
    [location: `${Id}_STORE`]: DatabaseLocation
  }
}

export type DatabaseLocation = 'file' | 'memory'

export const setDatabaseLocation = (userId: number, location: DatabaseLocation): void => setItem(`${userId}_STORE`, location)

/** Whether the user's database is lost whenever the page closes */
export const isDatabaseInMemory = (userId: number): boolean => getItem(`${userId}_STORE`) === 'memory'

/**
 * Whether this browser may have stored a database file of the user. Earlier versions of the app didn't record it, but
 * left other records.
 */
export const hasDatabaseFile = (userId: number): boolean =>
  !isDatabaseInMemory(userId) && (['STORE', 'FILLED', 'FILES'] as const).some(name => getItem(`${userId}_${name}`))
