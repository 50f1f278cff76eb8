import { addAmounts, isZeroAmount } from '@/common/amounts'

/** A price, part in yuan (`cash`) and part in points; either may be 0. */
export interface Price {
  cash: string
  points: string
}

/** Returns the price of an order. Shipping is always paid in money, never in points. */
export const orderPriceWithShipping = ({ totalAmount, scorePrice, shippingFee }: { totalAmount: string, scorePrice: string, shippingFee: string }): Price =>
  ({ cash: addAmounts([totalAmount, shippingFee]), points: scorePrice })

/** Formats a price, for example "¥59.7 + 200工分". */
export const formatPrice = ({ cash, points }: Price): string =>
  [!isZeroAmount(cash) && `¥${cash}`, !isZeroAmount(points) && `${points}工分`].filter(Boolean).join(' + ') || '¥0'

/** Formats a count. From 10,000 it's shortened and rounded down: 12345 becomes "1.2万". */
export const formatShortCount = (count: number): string => count < 10_000 ? String(count) : `${Math.floor(count / 1000) / 10}万`
