import type { EarlierAttempt } from './writes/pendingWrites'
import { number, record } from '@/common/schema'
import { DIAMONDS_PER_POINT } from '@/wire/live'
import { ajax } from './client'
import { userGradeIntegral } from './live'
import { matchesSentText } from './writes/pendingWrites'

export interface DiamondPurchase {
  /** The price in points, without and with the fee */
  gfPrice: string
  gfPricePay: string
  payPassword: string
}

/** Stored instead of the diamond balance before a top-up, if that isn't known */
const UNKNOWN_BALANCE = ''

/**
 * Finds out from the diamond balance whether an earlier top-up worked. On a retry, only a balance that has grown by
 * exactly the bought amount proves it. Otherwise, any change counts, and the user is asked.
 */
async function findRecharge(earlier: EarlierAttempt, bought: number) {
  if (matchesSentText(UNKNOWN_BALANCE, earlier))
    return
  const { data } = await userGradeIntegral()
  const hasWorked = earlier.isRetry ? matchesSentText(String(data.integralBalance - bought), earlier) : !matchesSentText(String(data.integralBalance), earlier)
  return hasWorked ? { data } : undefined
}

/**
 * Buys diamonds with points and returns the new diamond balance. `balance` is the one before, if known: it shows a
 * retry whether the first attempt worked.
 */
export const userRecharge = (recharge: DiamondPurchase, balance?: number) => ajax({
  url: '/imUserGiftInfo/userRecharge',
  method: 'POST',
  data: recharge,
  isJson: true,
  needToken: true,
  makes: {
    what: 'diamonds',
    content: recharge.gfPrice,
    mark: String(balance ?? UNKNOWN_BALANCE),
    findExisting: balance === undefined ? undefined : earlier => findRecharge(earlier, Math.round(Number(recharge.gfPrice) * DIAMONDS_PER_POINT)),
  },
  reads: record({ integralBalance: number }),
})
