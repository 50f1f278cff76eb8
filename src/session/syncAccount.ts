import type { Database } from '@/db/database'
import type { TableName } from '@/db/initTable'
import { getData, getDataSecond } from '@/api/account'
import { ApiError, isRefusal } from '@/api/client'
import { storeAccountData } from '@/data/storeAccountData'
import { currentDatabase, database } from '@/db/currentDatabase'
import { onAnyTableChanged } from '@/db/tableChanges'
import { toast } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'
import { getBlackList } from './blackList'
import { get_clientid } from './clientId'
import { get_userInfo } from './records'

/** Whether the user's contacts and groups have been stored on this device */
export const hasStoredContacts = (userId: number): boolean => getItem(`${userId}_FILLED`) ?? false

const LISTS = ['friendList', 'bothList', 'contactList'] as const

/**
 * Shortest pause between two automatic refreshes of the contacts. For large accounts, which take long to fetch, the
 * pause is longer.
 */
const MIN_INTERVAL_MS = 10_000
const INTERVAL_PER_DURATION = 100
let nextRefreshAt = -Infinity

async function fetchAccountData(quiet: boolean) {
  const startedAt = performance.now()
  const clientId = await get_clientid()
  const [first, second] = await Promise.all([getData(clientId, quiet), getDataSecond(quiet)])
  // A response that contains none of the contact lists is broken; storing it would delete all contacts.
  if (!LISTS.some(name => first.data?.[name]))
    throw new ApiError('', 0)
  const now = performance.now()
  nextRefreshAt = now + Math.max(MIN_INTERVAL_MS, (now - startedAt) * INTERVAL_PER_DURATION)
  return { ...first.data, ...second.data }
}

/**
 * Fetches the account's contacts and groups, but stores them only if this device doesn't have them yet. Rejects if the
 * request fails, even if they are stored already.
 */
export async function fetchAndStoreInitialData(userId: number, quiet = false): Promise<void> {
  const db = database()
  const data = await fetchAccountData(quiet)
  if (hasStoredContacts(userId))
    return
  await storeAccountData(data, db)
  setItem(`${userId}_FILLED`, true)
}

/**
 * If the server has refused a request for the account's data, it no longer knows the account: shows that the user must
 * sign in again.
 */
export function toastIfAccountDataRefused(error: unknown): void {
  if (isRefusal(error))
    toast('验证失败，请重新登录。')
}

/**
 * Fetches the contacts, groups and emoticons when the user asks for it, and updates those on this device. Messages
 * aren't touched.
 */
export async function reloadAccountData(): Promise<void> {
  const db = database()
  getBlackList().catch(error => console.debug('block lists', error))
  const data = await fetchAccountData(false).catch((error) => {
    toastIfAccountDataRefused(error)
    throw error
  })
  await storeAccountData(data, db)
  setItem(`${db.userId}_FILLED`, true)
}

const MAX_ATTEMPTS = 3
/**
 * Tables with account data that the user can also change on this device. If one changes during a refresh, the response
 * is outdated.
 */
const USER_EDITABLE_TABLES: readonly TableName[] = ['Users', 'Friends', 'Boths', 'Groups', 'Members', 'Officials', 'MomentPermision', 'Disturbs']

let refreshTimer: ReturnType<typeof setTimeout> | undefined
let currentRefresh: Promise<void> | undefined

async function refreshOnce(db: Database): Promise<boolean> {
  let changed = false
  const stopListening = onAnyTableChanged(tables => changed ||= USER_EDITABLE_TABLES.some(table => tables.has(table)))
  try {
    const data = await fetchAccountData(true)
    // If the user has changed something on this device since the request, the response is outdated, and storing it
    // would undo the change.
    return await storeAccountData(data, db, () => changed)
  }
  finally {
    stopListening()
  }
}

async function refreshWithRetry(db: Database): Promise<void> {
  getBlackList().catch(error => console.debug('block lists', error))
  get_userInfo().catch(error => console.debug('own record', error))
  for (let tries = 0; tries < MAX_ATTEMPTS; tries++) {
    if (await refreshOnce(db))
      return
  }
  refreshTimer = setTimeout(refreshContactsAndGroupsWhenDue, MIN_INTERVAL_MS)
}

/**
 * Fetches changes made on other devices about which the server sends no packets, such as remarks, mutes and blocked
 * users. Called when the app comes to the front or reconnects. If the last refresh was recent, postpones this one.
 */
export async function refreshContactsAndGroupsWhenDue(): Promise<void> {
  clearTimeout(refreshTimer)
  const db = currentDatabase.value
  if (!db || currentRefresh || !hasStoredContacts(db.userId))
    return currentRefresh
  const remainingMs = nextRefreshAt - performance.now()
  if (remainingMs > 0) {
    refreshTimer = setTimeout(refreshContactsAndGroupsWhenDue, remainingMs)
    return
  }
  currentRefresh = refreshWithRetry(db).catch(error => console.debug('account data', error)).finally(() => currentRefresh = undefined)
  await currentRefresh
}
