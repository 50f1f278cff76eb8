import type { AccountEntry } from './cache'
import type { CurrentUser } from '@/wire/user'
import { sameId } from '@/common/ids'
import { getItem, setItem } from './cache'

const MAX_ACCOUNTS = 10

/** Saves an account with its token. At most ten are kept; a new one replaces the oldest. */
export function setUserAll(entry: AccountEntry): void {
  const accounts = getItem('userAll') ?? []
  const index = accounts.findIndex(account => sameId(account.id, entry.id))
  if (index >= 0)
    accounts[index] = entry
  else
    accounts.push(entry)
  setItem('userAll', accounts.slice(-MAX_ACCOUNTS))
}

/** Updates the profile of a saved account and keeps its token. */
export function setUserAlls(user: CurrentUser): void {
  const accounts = getItem('userAll') ?? []
  const index = accounts.findIndex(account => sameId(account.id, user.id))
  if (index < 0)
    return
  accounts[index] = { ...user, token: accounts[index].token }
  setItem('userAll', accounts)
}

export function removeSavedAccount(id: number): void {
  setItem('userAll', (getItem('userAll') ?? []).filter(account => !sameId(account.id, id)))
}
