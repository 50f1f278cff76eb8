import { isNothing, total } from '@/common/sums'

/** What something costs in yuan and in points; either may be nothing. */
export interface Price {
  cash: string
  points: string
}

/** What an order comes to with its freight, which is paid in money */
export const toPay = ({ totalAmount, scorePrice, shippingFee }: { totalAmount: string, scorePrice: string, shippingFee: string }): Price =>
  ({ cash: total([totalAmount, shippingFee]), points: scorePrice })

/** As people say it: "¥59.7 + 200工分" */
export const spoken = ({ cash, points }: Price): string =>
  [!isNothing(cash) && `¥${cash}`, !isNothing(points) && `${points}工分`].filter(Boolean).join(' + ') || '¥0'

/** 12345 reads "1.2万": cut, never rounded up. */
export const inTenThousands = (count: number): string => count < 10_000 ? String(count) : `${Math.floor(count / 1000) / 10}万`
