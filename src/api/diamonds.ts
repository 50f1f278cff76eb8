import { number, record } from '@/common/read'
import { ajax } from './client'

export interface Recharge {
  /** Points, without and with the fee */
  gfPrice: string
  gfPricePay: string
  payPassword: string
}

/** Turns points into diamonds, and answers what has changed of the gift account. */
export const userRecharge = (recharge: Recharge) => ajax({
  url: '/imUserGiftInfo/userRecharge',
  method: 'POST',
  data: recharge,
  isJson: true,
  needToken: true,
  purchase: `diamonds ${recharge.gfPrice}`,
  reads: record({ integralBalance: number }),
})
