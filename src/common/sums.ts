import Big from 'big.js'

/** Money and points are counted exactly; what they come to reads as people write it: 59.7, 12, 0.3. */
type Sum = string | number

export const total = (sums: readonly Sum[]): string => sums.reduce<Big>((all, one) => all.plus(one), new Big(0)).toFixed()
export const times = (sum: Sum, count: number): string => new Big(sum).times(count).toFixed()
export const isNothing = (sum: Sum): boolean => new Big(sum).eq(0)
export const isMore = (sum: Sum, than: Sum): boolean => new Big(sum).gt(than)
export const isSame = (one: Sum, other: Sum): boolean => new Big(one).eq(other)
