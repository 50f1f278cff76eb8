import type { Database } from '@/db/database'
import type { TableName } from '@/db/initTable'
import { getData, getDataSecond } from '@/api/account'
import { ApiError, isRefusal } from '@/api/client'
import { storeAccountData } from '@/data/storeAccountData'
import { currentDatabase, database } from '@/db/currentDatabase'
import { onTablesChanged } from '@/db/tableChanges'
import { toast } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'
import { getBlackList } from './blackList'
import { get_clientid } from './clientId'
import { get_userInfo } from './records'

/** Whether the user's contacts are stored on this device */
export const hasAccountData = (userId: number): boolean => getItem(`${userId}_FILLED`) ?? false

const LISTS = ['friendList', 'bothList', 'contactList'] as const

/** Pause between two refreshes; longer if fetching takes long, as with large accounts */
const MIN_INTERVAL_MS = 10_000
const INTERVAL_PER_DURATION = 100
let nextRefreshAt = -Infinity

async function fetchAccountData(quiet: boolean) {
  const startedAt = performance.now()
  const clientId = await get_clientid()
  const [first, second] = await Promise.all([getData(clientId, quiet), getDataSecond(quiet)])
  // A response without any of these lists is broken; storing it would delete all contacts.
  if (!LISTS.some(name => first.data?.[name]))
    throw new ApiError('', 0)
  const now = performance.now()
  nextRefreshAt = now + Math.max(MIN_INTERVAL_MS, (now - startedAt) * INTERVAL_PER_DURATION)
  return { ...first.data, ...second.data }
}

/** Fetches the account's contacts and stores them if this device doesn't have them yet. */
export async function loadAccountDataOnce(userId: number, quiet = false): Promise<void> {
  const db = database()
  const data = await fetchAccountData(quiet)
  if (hasAccountData(userId))
    return
  await storeAccountData(data, db)
  setItem(`${userId}_FILLED`, true)
}

/** Asks the user to sign in again after a refusal, which means that the server no longer knows the account. */
export function toastIfRefused(error: unknown): void {
  if (isRefusal(error))
    toast('验证失败，请重新登录。')
}

/** Replaces contacts, groups and avatars with the server's current data. Messages aren't touched. */
export async function reloadAccountData(): Promise<void> {
  const db = database()
  getBlackList().catch(error => console.debug('block lists', error))
  const data = await fetchAccountData(false).catch((error) => {
    toastIfRefused(error)
    throw error
  })
  await storeAccountData(data, db)
  setItem(`${db.userId}_FILLED`, true)
}

const MAX_ATTEMPTS = 3
/** Tables that the user can also change on this device */
const USER_EDITABLE_TABLES: readonly TableName[] = ['Users', 'Friends', 'Boths', 'Groups', 'Members', 'Officials', 'MomentPermision', 'Disturbs']

let refreshTimer: ReturnType<typeof setTimeout> | undefined
let currentRefresh: Promise<void> | undefined

async function refreshOnce(db: Database): Promise<boolean> {
  let changed = false
  const stopListening = onTablesChanged(tables => changed ||= USER_EDITABLE_TABLES.some(table => tables.has(table)))
  try {
    const data = await fetchAccountData(true)
    // Don't store a response from before a local change, which would undo it.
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
  refreshTimer = setTimeout(refreshAccount, MIN_INTERVAL_MS)
}

/**
 * Fetches changes made on other devices for which no packets are sent, such as remarks, mutes and blocked users. Called
 * when the app comes to the front or reconnects; does nothing if the last refresh was recent.
 */
export async function refreshAccount(): Promise<void> {
  clearTimeout(refreshTimer)
  const db = currentDatabase.value
  if (!db || currentRefresh || !hasAccountData(db.userId))
    return currentRefresh
  const rest = nextRefreshAt - performance.now()
  if (rest > 0) {
    refreshTimer = setTimeout(refreshAccount, rest)
    return
  }
  currentRefresh = refreshWithRetry(db).catch(error => console.debug('account data', error)).finally(() => currentRefresh = undefined)
  await currentRefresh
}
