/*
 * Buys diamonds at a random price and checks that the balance matches what was bought.
 * `notes.wanted` keeps the price until a purchase succeeds, so a failed `pay` is repeated at the
 * same price, and `check` goes on retrying until it is 0.
 */
import type { PaymentTrial } from '../../testing'
import { expect } from 'vitest'
import { diamondBalanceOf } from '../../../../../server/bank/diamonds'

/** Buys diamonds; retries until it has worked, even after restarting the app. */
export const trial: PaymentTrial = {
  async pay(payer) {
    const { app, choices, notes } = payer
    const gfPrice = notes.wanted ? String(notes.wanted) : choices.oneOf(['0.2', '2', '6'])
    notes.wanted = Number(gfPrice)
    const { data } = await app.payment.getGfServiceRate(gfPrice)
    const payPassword = app.encryption.get_encryption(choices.chance(0.1) ? '111111' : '123456')
    await app.diamonds.userRecharge({ gfPrice, gfPricePay: data.gfPriceEnd, payPassword })
    // Each unit of price gives 50 diamonds: '0.2' adds 10, '6' adds 300.
    notes.bought = (notes.bought ?? 0) + Number(gfPrice) * 50
    notes.wanted = 0
  },
  async check(payer) {
    while (payer.notes.wanted)
      await trial.pay(payer).catch(() => {})
    expect(diamondBalanceOf(payer.user.id)).toBe(Math.round(payer.notes.bought ?? 0))
  },
}
