import type { Database } from '@/db/engine'
import type { TableName } from '@/db/initTable'
import { computed, shallowRef } from 'vue'
import { current } from '@/db/session'

interface MissingLists {
  /** Whose they are */
  db: Database
  isComing: boolean
  fetch: () => Promise<void>
}

const known = shallowRef<MissingLists>()

/** The signed-in user's people, groups and accounts have never come to this device: what they would fill isn't empty. */
export const missingLists = computed({
  get: () => known.value && known.value.db === current.value ? known.value : undefined,
  set: missing => known.value = missing,
})

const FILLED: readonly TableName[] = ['Users', 'Groups', 'Officials', 'Emoticons']

export const waitsForLists = (tables: readonly TableName[]): boolean => tables.some(table => FILLED.includes(table))
