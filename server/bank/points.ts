import type { Call } from '../kernel'
import type { Stored } from '../world/collection'
import type { Sum } from './sums'
import type { PointsWithFee } from '@/wire/bank'
import Big from 'big.js'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'
import { partners, payerOf } from '../world/partners'
import { orderNumber } from './numbers'
import { accountOf, provePayPassword } from './payPassword'
import { priceChanged } from './refusals'
import { isSameSum, sumText, toSum } from './sums'

/** What a balance was changed for: `kind` one of `POINTS`, `title` what the owner reads in the log */
export interface Movement {
  kind: number
  title: string
  order?: string
}

export interface PointsLine extends Stored {
  uid: number
  kind: number
  title: string
  /** Below nothing when points were spent */
  sum: string
  order: string
  time: number
}

const pointsLines = collection<PointsLine>('pointsLines')
export const pointsLinesOf = pointsLines.index(({ uid }) => uid)

export const pointsOf = (uid: number): string => sumText(accountOf(uid).convertNum)

/** Adds to a balance or, with a sum below nothing, takes from it, and writes the log line in the same step. */
export function movePoints(uid: number, sum: Sum, { kind, title, order = orderNumber() }: Movement, account = accountOf(uid)): Readonly<PointsLine> {
  const balance = new Big(account.convertNum).plus(toSum(sum))
  if (balance.lt(0))
    throw new Refusal('工分不足')
  partners.change(account.id, { convertNum: balance.toNumber() })
  return pointsLines.add({ uid, kind, title, sum: sumText(sum), order, time: now() })
}

/** Credits points that a user is owed, also when the account here has been closed meanwhile. */
export function creditPoints(uid: number, sum: Sum, movement: Movement): void {
  const payer = payerOf(uid)
  movePoints(payer?.uid || uid, sum, movement, payer)
}

const FEE_PERCENT = 1

/** What something costs with the fee, which is never less than a hundredth. */
export function withFee(price: Sum): PointsWithFee {
  const fee = new Big(price).times(FEE_PERCENT).div(100).round(2, Big.roundUp)
  return { gfPriceEnd: sumText(new Big(price).plus(fee)), exchangeRatePercent: `${FEE_PERCENT}%` }
}

/**
 * Takes what something costs and the fee from whoever asks, under the pay password. `shown` is the name of the field
 * that holds the sum that the user has agreed to; nothing is taken when it isn't the right one.
 */
export function chargePoints({ actor, fields }: Pick<Call, 'actor' | 'fields'>, price: Sum, movement: Movement, shown = 'gfPricePay'): Readonly<PointsLine> {
  const { gfPriceEnd } = withFee(price)
  provePayPassword(actor.id, fields.text('payPassword', ''))
  if (!isSameSum(gfPriceEnd, fields.text(shown, '')))
    throw priceChanged()
  return movePoints(actor.id, `-${gfPriceEnd}`, movement)
}
