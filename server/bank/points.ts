import type { SignedInRequest } from '../kernel'
import type { Stored } from '../world/collection'
import type { Amount } from './amounts'
import type { PointsWithFee } from '@/wire/bank'
import Big from 'big.js'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { findPointsAccount, partners } from '../world/partners'
import { formatAmount, isSameAmount, toExactAmount } from './amounts'
import { createOrderNumber } from './orderNumber'
import { checkPayPassword, pointsAccountOf } from './payPassword'
import { createPriceChangedRefusal } from './priceChanged'

/** Why a balance changes: `kind` is one of `POINTS`, `title` the text in the user's log. */
export interface PointsChange {
  kind: number
  title: string
  order?: string
}

export interface PointsLogRecord extends Stored {
  uid: number
  kind: number
  title: string
  /** Negative when points were spent */
  sum: string
  order: string
  time: number
}

const pointsLog = defineCollection<PointsLogRecord>('pointsLines')
export const pointsLogOf = pointsLog.index(({ uid }) => uid)

export const pointsBalanceOf = (uid: number): string => formatAmount(pointsAccountOf(uid).convertNum)

/** Adds points to a user's balance, or takes them with a negative sum, and logs it in the same step. */
export function changePoints(uid: number, sum: Amount, { kind, title, order = createOrderNumber() }: PointsChange, account = pointsAccountOf(uid)): Readonly<PointsLogRecord> {
  const balance = new Big(account.convertNum).plus(toExactAmount(sum))
  if (balance.lt(0))
    throw new Refusal('工分不足')
  partners.change(account.id, { convertNum: balance.toNumber() })
  return pointsLog.add({ uid, kind, title, sum: formatAmount(sum), order, time: now() })
}

/** Refunds points to a user, even if they have cancelled their account meanwhile. */
export function refundPoints(uid: number, sum: Amount, movement: PointsChange): void {
  const payer = findPointsAccount(uid)
  changePoints(payer?.uid || uid, sum, movement, payer)
}

const FEE_PERCENT = 1

/** The price including the fee, which is at least 0.01 */
export function calculatePriceWithFee(price: Amount): PointsWithFee {
  const fee = new Big(price).times(FEE_PERCENT).div(100).round(2, Big.roundUp)
  return { gfPriceEnd: formatAmount(new Big(price).plus(fee)), exchangeRatePercent: `${FEE_PERCENT}%` }
}

/**
 * Charges the price plus the fee to the user's points, after checking the payment password. `agreedField` names the request
 * field with the amount that the user has agreed to; throws if it isn't the current one.
 */
export function payWithPoints({ actor, fields }: Pick<SignedInRequest, 'actor' | 'fields'>, price: Amount, movement: PointsChange, agreedField = 'gfPricePay'): Readonly<PointsLogRecord> {
  const { gfPriceEnd } = calculatePriceWithFee(price)
  checkPayPassword(actor.id, fields.text('payPassword', ''))
  if (!isSameAmount(gfPriceEnd, fields.text(agreedField, '')))
    throw createPriceChangedRefusal()
  return changePoints(actor.id, `-${gfPriceEnd}`, movement)
}
