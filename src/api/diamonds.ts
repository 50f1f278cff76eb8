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

/** Stored with a top-up in place of the diamond balance before it, if the app doesn't know that balance */
const UNKNOWN_BALANCE = ''

/**
 * Finds out from the diamond balance whether an earlier top-up worked. On a retry, the balance must have grown by
 * exactly the bought amount; then nothing is bought again. Before a different top-up, any change of the balance is
 * enough, because the user is asked whether to buy more.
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
