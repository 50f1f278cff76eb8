import type { Stored } from '../world/collection'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'

/** What live gifts are paid with. A purse goes by its user's id. */
const purses = collection<Stored & { diamonds: number }>('purses')

interface DiamondLine extends Stored {
  uid: number
  sum: number
  title: string
  time: number
}

const lines = collection<DiamondLine>('diamondLines')

export const diamondsOf = (uid: number): number => purses.get(uid)?.diamonds ?? 0

/** Adds to a purse or, with a sum below nothing, takes from it, and writes down why in the same step. */
export function moveDiamonds(uid: number, sum: number, title: string): void {
  const diamonds = diamondsOf(uid) + sum
  if (!Number.isSafeInteger(sum))
    throw new Error(`${sum} diamonds`)
  if (diamonds < 0)
    throw new Refusal('钻石余额不足')
  if (purses.get(uid))
    purses.change(uid, { diamonds })
  else
    purses.add({ id: uid, diamonds })
  lines.add({ uid, sum, title, time: now() })
}
