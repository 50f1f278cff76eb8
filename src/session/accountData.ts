import { getData, getDataSecond } from '@/api/account'
import { ApiError } from '@/api/client'
import { storeAccountData } from '@/data/accountData'
import { database } from '@/db/session'
import { toast } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'
import { getBlackList } from './blackList'
import { get_clientid } from './clientId'

/** Whether this device has the user's contacts */
export const isFilled = (userId: number): boolean => getItem(`${userId}_FILLED`) ?? false

const LISTS = ['friendList', 'bothList', 'contactList'] as const

async function fetchAccountData(quiet: boolean) {
  const clientId = await get_clientid()
  const [first, second] = await Promise.all([getData(clientId, quiet), getDataSecond(quiet)])
  // Without any of the lists that it promises it was no answer: everybody would be nameless for good.
  if (!LISTS.some(name => first.data?.[name]))
    throw new ApiError('', 0)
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
  if (error instanceof ApiError && error.code)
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
