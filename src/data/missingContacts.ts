import type { Database } from '@/db/database'
import type { TableName } from '@/db/initTable'
import { computed, shallowRef } from 'vue'
import { currentDatabase } from '@/db/currentDatabase'

interface MissingContacts {
  /** The database that lacks the contacts */
  db: Database
  isLoading: boolean
  fetch: () => Promise<void>
}

const state = shallowRef<MissingContacts>()

/** Set while the user's contacts have never been loaded on this device, so that lists don't seem to be empty */
export const missingContacts = computed({
  get: () => state.value && state.value.db === currentDatabase.value ? state.value : undefined,
  set: missing => state.value = missing,
})

const CONTACT_TABLES: readonly TableName[] = ['Users', 'Groups', 'Officials', 'Emoticons']

export const includesContactTables = (tables: readonly TableName[]): boolean => tables.some(table => CONTACT_TABLES.includes(table))
