import { addAmounts, isZeroAmount } from '@/common/amounts'

/** A price in yuan and in points; either may be 0. */
export interface Price {
  cash: string
  points: string
}

/** Returns the total of an order, including shipping, which is always paid in money. */
export const totalOfOrder = ({ totalAmount, scorePrice, shippingFee }: { totalAmount: string, scorePrice: string, shippingFee: string }): Price =>
  ({ cash: addAmounts([totalAmount, shippingFee]), points: scorePrice })

/** Formats a price, for example "¥59.7 + 200工分". */
export const formatPrice = ({ cash, points }: Price): string =>
  [!isZeroAmount(cash) && `¥${cash}`, !isZeroAmount(points) && `${points}工分`].filter(Boolean).join(' + ') || '¥0'

/** Formats 12345 as "1.2万", always rounded down. */
export const formatShortCount = (count: number): string => count < 10_000 ? String(count) : `${Math.floor(count / 1000) / 10}万`
