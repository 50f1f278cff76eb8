import Big from 'big.js'

/** An amount of money or points. These functions calculate with it exactly, without floating-point errors. */
type Amount = string | number

export const addAmounts = (sums: readonly Amount[]): string => sums.reduce<Big>((all, one) => all.plus(one), new Big(0)).toFixed()
export const multiplyAmount = (sum: Amount, count: number): string => new Big(sum).times(count).toFixed()
export const isZeroAmount = (sum: Amount): boolean => new Big(sum).eq(0)
export const isGreaterAmount = (sum: Amount, than: Amount): boolean => new Big(sum).gt(than)
export const isSameAmount = (one: Amount, other: Amount): boolean => new Big(one).eq(other)
