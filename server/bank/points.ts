import type { SignedInRequest } from '../kernel'
import type { Stored } from '../world/collection'
import type { Amount } from './amounts'
import type { PointsWithFee } from '@/wire/bank'
import Big from 'big.js'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { findPointsRefundAccount, partners } from '../world/partners'
import { ensureAtMostTwoDecimals, formatAmount, isPriceUnchanged } from './amounts'
import { createOrderNumber } from './orderNumber'
import { ensureCorrectPayPassword, getPointsAccountOrThrow } from './payPassword'
import { createPriceChangedRefusal } from './priceChanged'

/** Why a balance of points changes: `kind` is one of `POINTS_CATEGORIES`, `title` the text in the user's log. */
export interface PointsChange {
  kind: number
  title: string
  order?: string
}

export interface PointsLogRecord extends Stored {
  uid: number
  kind: number
  title: string
  /** By how much the balance changed; negative when points were spent */
  sum: string
  order: string
  time: number
}

const pointsLog = defineCollection<PointsLogRecord>('pointsLines')
export const pointsLogOf = pointsLog.index(({ uid }) => uid)

export const getPointsBalance = (uid: number): string => formatAmount(getPointsAccountOrThrow(uid).convertNum)

/** Adds points to a user's balance and logs that. A negative sum takes them; throws when the user has too few. */
export function changePoints(uid: number, sum: Amount, { kind, title, order = createOrderNumber() }: PointsChange, account = getPointsAccountOrThrow(uid)): Readonly<PointsLogRecord> {
  const balance = new Big(account.convertNum).plus(ensureAtMostTwoDecimals(sum))
  if (balance.lt(0))
    throw new Refusal('工分不足')
  partners.change(account.id, { convertNum: balance.toNumber() })
  return pointsLog.add({ uid, kind, title, sum: formatAmount(sum), order, time: now() })
}

/**
 * Adds points to a user's balance, even if the user has cancelled the account in this app meanwhile: for refunds and
 * late prizes.
 */
export function creditPoints(uid: number, sum: Amount, change: PointsChange): void {
  const account = findPointsRefundAccount(uid)
  changePoints(account?.uid || uid, sum, change, account)
}

const FEE_PERCENT = 1

/** Adds the fee to a price in points. The fee is rounded up to the next hundredth. */
export function calculatePriceWithFee(price: Amount): PointsWithFee {
  const fee = new Big(price).times(FEE_PERCENT).div(100).round(2, Big.roundUp)
  return { gfPriceEnd: formatAmount(new Big(price).plus(fee)), exchangeRatePercent: `${FEE_PERCENT}%` }
}

/**
 * Charges a price plus the fee to the user's points. Throws when the payment password in the request is wrong, or when
 * the amount that the user has agreed to (the field `agreedField`) is no longer right.
 */
export function verifyPasswordAndChargePoints({ actor, fields }: Pick<SignedInRequest, 'actor' | 'fields'>, price: Amount, change: PointsChange, agreedField = 'gfPricePay'): Readonly<PointsLogRecord> {
  const { gfPriceEnd } = calculatePriceWithFee(price)
  ensureCorrectPayPassword(actor.id, fields.text('payPassword', ''))
  if (!isPriceUnchanged(gfPriceEnd, fields.text(agreedField, '')))
    throw createPriceChangedRefusal()
  return changePoints(actor.id, `-${gfPriceEnd}`, change)
}
