/*
 * Keeps a diamond balance per user, where a user without a stored purse has 2000, and refuses
 * spending beyond the balance.
 */
import type { Stored } from '../world/collection'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'

interface Purse extends Stored {
  diamonds: number
}

const purses = collection<Purse>('livePurses')
const FIRST = 2000

export const diamondsOf = (uid: number): number => purses.get(uid)?.diamonds ?? FIRST

function setDiamonds(uid: number, diamonds: number): void {
  if (purses.get(uid))
    purses.change(uid, { diamonds })
  else
    purses.add({ id: uid, diamonds })
}

/** Takes nothing when there are too few. */
export function spendDiamonds(uid: number, sum: number, _title: string): void {
  // A first spend of 300 stores 1700. Spending exactly what is left is allowed and stores 0.
  const left = diamondsOf(uid) - sum
  if (left < 0)
    throw new Refusal('钻石余额不足')
  setDiamonds(uid, left)
}

export const earnDiamonds = (_uid: number, _sum: number, _title: string): void => {}
