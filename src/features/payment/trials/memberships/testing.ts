import type { Trial } from '../../testing'
import { expect } from 'vitest'
import { payments } from '../../../../../server/bank/payments'
import { planBy } from '../../../../../server/bank/plans'
import { boundPartner } from '../../../../../server/world/partners'

export const trial: Trial = {
  pay(payer) {
    const { app, choices } = payer
    const mealId = choices.oneOf([1, 2, 3])
    return payer.payOrder(paymentType => app.membership.createOrder({ paymentType, mealId }))
  },
  check({ user }) {
    const paid = payments.all().filter(({ uid, area, state }) => uid === user.id && area === 'memberships' && state === 'paid')
    const days = paid.flatMap(({ about }) => about as { plan: number }[]).reduce((sum, { plan }) => sum + planBy(plan).days, 0)
    expect(boundPartner('kvt', user.id)!.autoDays).toBe(days)
  },
}
