import type { Routes } from '../kernel'
import type { GiftAccount } from '@/wire/live'
import Big from 'big.js'
import { POINTS } from '@/wire/bank'
import { DIAMONDS_A_POINT, MOST_POINTS_FOR_DIAMONDS } from '@/wire/live'
import { diamondsOf, moveDiamonds } from '../bank/diamonds'
import { chargePoints } from '../bank/points'
import { givenSum } from '../bank/sums'
import { Refusal } from '../refusal'

export function diamonds(route: Routes) {
  /** Only the balance has changed of what the app knows of the account. */
  route.once.post('/imUserGiftInfo/userRecharge', (call): Pick<GiftAccount, 'integralBalance'> => {
    const points = givenSum(call.fields.text('gfPrice'))
    const bought = new Big(points).times(DIAMONDS_A_POINT)
    if (new Big(points).gt(MOST_POINTS_FOR_DIAMONDS) || !bought.eq(bought.round()))
      throw new Refusal('兑换数量有误')
    chargePoints(call, points, { kind: POINTS.live, title: `兑换${bought}钻石` })
    moveDiamonds(call.actor.id, bought.toNumber(), '工分兑换')
    return { integralBalance: diamondsOf(call.actor.id) }
  })
}
