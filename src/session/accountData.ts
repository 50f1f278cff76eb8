import { getData, getDataSecond } from '@/api/account'
import { storeAccountData } from '@/data/accountData'
import { database } from '@/db/session'
import { getItem, setItem } from '@/store/cache'
import { get_clientid } from './clientId'

/** Whether this device has the user's contacts */
export const isFilled = (userId: number): boolean => getItem(`${userId}_FILLED`) ?? false

/** Fetches the account's contacts; a device that doesn't have them yet keeps them. */
export async function loadAccountData(userId: number, quiet = false): Promise<void> {
  const db = database()
  const clientId = await get_clientid()
  const [first, second] = await Promise.all([getData(clientId, quiet), getDataSecond(quiet)])
  if (isFilled(userId))
    return
  await storeAccountData({ ...first.data, ...second.data }, db)
  setItem(`${userId}_FILLED`, true)
}
