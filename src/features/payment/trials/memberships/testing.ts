import type { PaymentTrial } from '../../testing'
import { expect } from 'vitest'
import { payments } from '../../../../../server/bank/payments'
import { getVipPlan } from '../../../../../server/bank/plans'
import { linkedPartnerOf, membershipDaysLeft } from '../../../../../server/world/partners'

/**
 * The fault test moves the server's clock on by at most this many days in total, so at the end a membership may have
 * that many days less than were bought.
 */
const MAX_DAYS_PASSED = 20

export const trial: PaymentTrial = {
  pay(payer) {
    const { app, choices } = payer
    const mealId = choices.oneOf([1, 2, 3])
    return payer.payOrder(paymentType => app.membership.createOrder({ paymentType, mealId }))
  },
  check({ user }) {
    const paid = payments.all().filter(({ uid, area, state }) => uid === user.id && area === 'memberships' && state === 'paid')
    const days = paid.flatMap(({ about }) => about as { plan: number }[]).reduce((sum, { plan }) => sum + getVipPlan(plan).days, 0)
    // Days of the membership may have passed since the purchase.
    const left = membershipDaysLeft(linkedPartnerOf('kvt', user.id))
    expect(left).toBeLessThanOrEqual(days)
    expect(left).toBeGreaterThanOrEqual(Math.max(0, days - MAX_DAYS_PASSED))
  },
}
