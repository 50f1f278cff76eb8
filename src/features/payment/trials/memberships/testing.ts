import type { Trial } from '../../testing'
import { expect } from 'vitest'
import { payments } from '../../../../../server/bank/payments'
import { planBy } from '../../../../../server/bank/plans'
import { boundPartner, memberDays } from '../../../../../server/world/partners'

/** The checks move the clock on by some days for each payer; no plan is as short. */
const MOST_GONE = 20

export const trial: Trial = {
  pay(payer) {
    const { app, choices } = payer
    const mealId = choices.oneOf([1, 2, 3])
    return payer.payOrder(paymentType => app.membership.createOrder({ paymentType, mealId }))
  },
  check({ user }) {
    const paid = payments.all().filter(({ uid, area, state }) => uid === user.id && area === 'memberships' && state === 'paid')
    const days = paid.flatMap(({ about }) => about as { plan: number }[]).reduce((sum, { plan }) => sum + planBy(plan).days, 0)
    // Those that have gone by since
    const left = memberDays(boundPartner('kvt', user.id))
    expect(left).toBeLessThanOrEqual(days)
    expect(left).toBeGreaterThanOrEqual(Math.max(0, days - MOST_GONE))
  },
}
