import type { Earlier } from './begun'
import { number, record } from '@/common/read'
import { DIAMONDS_A_POINT } from '@/wire/live'
import { isKnownBy } from './begun'
import { ajax } from './client'
import { userGradeIntegral } from './live'

export interface Recharge {
  /** Points, without and with the fee */
  gfPrice: string
  gfPricePay: string
  payPassword: string
}

/** Stands for a balance that hadn't come */
const UNKNOWN = ''

/** The balance shows whether an earlier top-up has come: by as much, or by anything, which is good enough for a question. */
async function look(earlier: Earlier, bought: number) {
  if (isKnownBy(UNKNOWN, earlier))
    return
  const { data } = await userGradeIntegral()
  const isThere = earlier.isMeant ? isKnownBy(String(data.integralBalance - bought), earlier) : !isKnownBy(String(data.integralBalance), earlier)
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
    look: balance === undefined ? undefined : earlier => look(earlier, Math.round(Number(recharge.gfPrice) * DIAMONDS_A_POINT)),
  },
  reads: record({ integralBalance: number }),
})
