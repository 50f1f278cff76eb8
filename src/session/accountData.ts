import type { Database } from '@/db/engine'
import type { TableName } from '@/db/initTable'
import { getData, getDataSecond } from '@/api/account'
import { ApiError, isRefusal } from '@/api/client'
import { storeAccountData } from '@/data/accountData'
import { current, database } from '@/db/session'
import { onWritten } from '@/db/written'
import { toast } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'
import { getBlackList } from './blackList'
import { get_clientid } from './clientId'
import { get_userInfo } from './records'

/** Whether this device has the user's contacts */
export const isFilled = (userId: number): boolean => getItem(`${userId}_FILLED`) ?? false

const LISTS = ['friendList', 'bothList', 'contactList'] as const

/** A large account, or one on a slow line, is asked for less often. */
const SHORTEST_REST_MS = 10_000
const REST_BY_EFFORT = 100
let restsUntil = -Infinity

async function fetchAccountData(quiet: boolean) {
  const begun = performance.now()
  const clientId = await get_clientid()
  const [first, second] = await Promise.all([getData(clientId, quiet), getDataSecond(quiet)])
  // Without any of the lists that it promises it was no answer: everybody would be nameless for good.
  if (!LISTS.some(name => first.data?.[name]))
    throw new ApiError('', 0)
  const now = performance.now()
  restsUntil = now + Math.max(SHORTEST_REST_MS, (now - begun) * REST_BY_EFFORT)
  return { ...first.data, ...second.data }
}

/** Fetches the account's contacts; a device that doesn't have them yet keeps them. */
export async function loadAccountData(userId: number, quiet = false): Promise<void> {
  const db = database()
  const data = await fetchAccountData(quiet)
  if (isFilled(userId))
    return
  await storeAccountData(data, db)
  setItem(`${userId}_FILLED`, true)
}

/** A server that has an answer but no data doesn't know the user any more. */
export function tellRefused(error: unknown): void {
  if (isRefusal(error))
    toast('验证失败，请重新登录。')
}

/** Brings people, groups, accounts and faces to what the server knows today. Messages stay as they are. */
export async function synchronise(): Promise<void> {
  const db = database()
  getBlackList().catch(error => console.debug('block lists', error))
  const data = await fetchAccountData(false).catch((error) => {
    tellRefused(error)
    throw error
  })
  await storeAccountData(data, db)
  setItem(`${db.userId}_FILLED`, true)
}

const MOST_TRIES = 3
/** What is changed on this device, too */
const OWN: readonly TableName[] = ['Users', 'Friends', 'Boths', 'Groups', 'Members', 'Officials', 'MomentPermision', 'Disturbs']

let next: ReturnType<typeof setTimeout> | undefined
let freshening: Promise<void> | undefined

async function takeOver(db: Database): Promise<boolean> {
  let changed = false
  const unheard = onWritten(tables => changed ||= OWN.some(table => tables.has(table)))
  try {
    const data = await fetchAccountData(true)
    // An answer from before a change on this device would undo it.
    return await storeAccountData(data, db, () => changed)
  }
  finally {
    unheard()
  }
}

async function takeOverAll(db: Database): Promise<void> {
  getBlackList().catch(error => console.debug('block lists', error))
  get_userInfo().catch(error => console.debug('own record', error))
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    if (await takeOver(db))
      return
  }
  next = setTimeout(freshen, SHORTEST_REST_MS)
}

/**
 * Takes over what the user has done on other devices, of which no packet tells: the own name, remarks, blocked and
 * muted people, and groups of which nothing was heard. For when somebody looks again, or the line is back.
 */
export async function freshen(): Promise<void> {
  clearTimeout(next)
  const db = current.value
  if (!db || freshening || !isFilled(db.userId))
    return freshening
  const rest = restsUntil - performance.now()
  if (rest > 0) {
    next = setTimeout(freshen, rest)
    return
  }
  freshening = takeOverAll(db).catch(error => console.debug('account data', error)).finally(() => freshening = undefined)
  await freshening
}
