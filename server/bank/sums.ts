import Big from 'big.js'
import { Refusal } from '../refusal'

/** Money in yuan or points, exact to the hundredth: "99.50" */
export type Sum = string | number

const PLACES = 2
const TYPED = /^\d{1,9}(?:\.\d{1,2})?$/

export function toSum(sum: Sum): Big {
  const exact = new Big(sum)
  if (!exact.eq(exact.round(PLACES)))
    throw new Error(`${sum} is finer than a hundredth`)
  return exact
}

/** As it is stored and sent */
export const sumText = (sum: Sum | Big): string => new Big(sum).toFixed(PLACES)

/** A sum that somebody asks for: above nothing, and nothing finer than a hundredth */
export function givenSum(text: string): string {
  if (!TYPED.test(text) || new Big(text).lte(0))
    throw new Refusal('金额有误', 400)
  return sumText(text)
}

export const isSameSum = (one: Sum, other: string): boolean => TYPED.test(other) && new Big(one).eq(other)
