/*
 * Registers the endpoint that exchanges points for diamonds: it checks the amount, charges the
 * points against the user's password, then credits the diamonds.
 */
import type { Routes } from '../kernel'
import type { GiftAccount } from '@/wire/live'
import Big from 'big.js'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { DIAMONDS_PER_POINT, MAX_POINTS_FOR_DIAMONDS } from '@/wire/live'
import { ensurePositiveAmount } from '../bank/amounts'
import { changeDiamonds, diamondBalanceOf } from '../bank/diamonds'
import { verifyPasswordAndChargePoints } from '../bank/points'
import { Refusal } from '../refusal'

export function diamondsForPointsRoutes(route: Routes) {
  /**
   * Buys diamonds with points. Returns only the new balance of diamonds, because nothing else in the user's gift
   * account changes.
   */
  route.once.post('/imUserGiftInfo/userRecharge', (request): Pick<GiftAccount, 'integralBalance'> => {
    const points = ensurePositiveAmount(request.fields.text('gfPrice'))
    const bought = new Big(points).times(DIAMONDS_PER_POINT)
    // Decimal arithmetic keeps this test exact. An amount that would yield a fraction of a diamond
    // is refused here, before anything is charged.
    if (new Big(points).gt(MAX_POINTS_FOR_DIAMONDS) || !bought.eq(bought.round()))
      throw new Refusal('兑换数量有误')
    // Has to come before the credit: if the charge is refused, the exception leaves the diamonds
    // unchanged.
    verifyPasswordAndChargePoints(request, points, { kind: POINTS_CATEGORIES.live, title: `兑换${bought}钻石` })
    changeDiamonds(request.actor.id, bought.toNumber(), '工分兑换')
    return { integralBalance: diamondBalanceOf(request.actor.id) }
  })
}
