import type { AccountEntry } from './cache'
import type { CurrentUser } from '@/wire/user'
import { sameId } from '@/common/ids'
import { getItem, setItem } from './cache'

const MOST_ACCOUNTS = 10

/** Remembers an account with its token. A known one keeps its place; an eleventh one drops the oldest. */
export function setUserAll(entry: AccountEntry): void {
  const accounts = getItem('userAll') ?? []
  const known = accounts.findIndex(account => sameId(account.id, entry.id))
  if (known >= 0)
    accounts[known] = entry
  else
    accounts.push(entry)
  setItem('userAll', accounts.slice(-MOST_ACCOUNTS))
}

/** Takes a changed profile over into the remembered accounts; the token stays the remembered one. */
export function setUserAlls(user: CurrentUser): void {
  const accounts = getItem('userAll') ?? []
  const known = accounts.findIndex(account => sameId(account.id, user.id))
  if (known < 0)
    return
  accounts[known] = { ...user, token: accounts[known].token }
  setItem('userAll', accounts)
}

export function forgetAccount(id: number): void {
  setItem('userAll', (getItem('userAll') ?? []).filter(account => !sameId(account.id, id)))
}
