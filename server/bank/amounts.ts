import Big from 'big.js'
import { Refusal } from '../refusal'

/** An amount in yuan or points with at most two decimals: "99.50" */
export type Amount = string | number

const DECIMALS = 2
const AMOUNT_PATTERN = /^\d{1,9}(?:\.\d{1,2})?$/

export function ensureAtMostTwoDecimals(sum: Amount): Big {
  const exact = new Big(sum)
  if (!exact.eq(exact.round(DECIMALS)))
    throw new Error(`${sum} is finer than a hundredth`)
  return exact
}

/** Formats an amount with two decimals, for storing and sending. */
export const formatAmount = (sum: Amount | Big): string => new Big(sum).toFixed(DECIMALS)

/**
 * Divides an amount in proportion to the prices that it belongs to. The last part gets the rounding difference, so that
 * nothing is lost when the parts are paid back one by one.
 */
export function divideByPrices(sum: Amount | Big, prices: Amount[]): Big[] {
  const total = prices.reduce<Big>((all, price) => all.plus(price), new Big(0))
  let left = new Big(sum)
  return prices.map((price, at) => {
    const part = at === prices.length - 1 ? left : new Big(sum).times(price).div(total).round(DECIMALS, Big.roundDown)
    left = left.minus(part)
    return part
  })
}

/** Parses an amount that a user has entered; throws unless it's positive with at most two decimals. */
export function ensurePositiveAmount(text: string): string {
  if (!AMOUNT_PATTERN.test(text) || new Big(text).lte(0))
    throw new Refusal('金额有误', 400)
  return formatAmount(text)
}

export const isPriceUnchanged = (price: Amount, sentPrice: string): boolean => AMOUNT_PATTERN.test(sentPrice) && new Big(price).eq(sentPrice)
