import type { Stored } from '../world/collection'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'

/** The users' balances of diamonds, which pay for gifts in live rooms. The id is the user's id. */
const diamondBalances = defineCollection<Stored & { diamonds: number }>('purses')

interface DiamondLogRecord extends Stored {
  uid: number
  sum: number
  title: string
  time: number
}

const diamondLog = defineCollection<DiamondLogRecord>('diamondLines')

export const diamondBalanceOf = (uid: number): number => diamondBalances.get(uid)?.diamonds ?? 0

/** Adds diamonds to a user's balance and logs that. A negative sum takes them; throws when the user has too few. */
export function changeDiamonds(uid: number, sum: number, title: string): void {
  const diamonds = diamondBalanceOf(uid) + sum
  if (!Number.isSafeInteger(sum))
    throw new Error(`${sum} diamonds`)
  if (diamonds < 0)
    throw new Refusal('钻石余额不足')
  if (diamondBalances.get(uid))
    diamondBalances.change(uid, { diamonds })
  else
    diamondBalances.add({ id: uid, diamonds })
  diamondLog.add({ uid, sum, title, time: now() })
}
