import type { EarlierAttempt } from './writes/pendingWrites'
import { number, record } from '@/common/read'
import { DIAMONDS_A_POINT } from '@/wire/live'
import { ajax } from './client'
import { userGradeIntegral } from './live'
import { hasMark } from './writes/pendingWrites'

export interface Recharge {
  /** Points, without and with the fee */
  gfPrice: string
  gfPricePay: string
  payPassword: string
}

/** Stands for a balance that hadn't come */
const UNKNOWN = ''

/** The balance shows whether an earlier top-up has come: by as much, or by anything, which is good enough for a question. */
async function findRecharge(earlier: EarlierAttempt, bought: number) {
  if (hasMark(UNKNOWN, earlier))
    return
  const { data } = await userGradeIntegral()
  const isThere = earlier.isRetry ? hasMark(String(data.integralBalance - bought), earlier) : !hasMark(String(data.integralBalance), earlier)
  return isThere ? { data } : undefined
}

/** Turns points into diamonds, and answers what has changed of the gift account, which held `balance` so far. */
export const userRecharge = (recharge: Recharge, balance?: number) => ajax({
  url: '/imUserGiftInfo/userRecharge',
  method: 'POST',
  data: recharge,
  isJson: true,
  needToken: true,
  makes: {
    what: 'diamonds',
    content: recharge.gfPrice,
    mark: String(balance ?? UNKNOWN),
    findExisting: balance === undefined ? undefined : earlier => findRecharge(earlier, Math.round(Number(recharge.gfPrice) * DIAMONDS_A_POINT)),
  },
  reads: record({ integralBalance: number }),
})
