import type { Trial } from '../../testing'
import { expect } from 'vitest'
import { diamondsOf } from '../../../../../server/bank/diamonds'

/** Who wants diamonds tries until he has them, also after a new start of the app. */
export const trial: Trial = {
  async pay(payer) {
    const { app, choices, notes } = payer
    const gfPrice = notes.wanted ? String(notes.wanted) : choices.oneOf(['0.2', '2', '6'])
    notes.wanted = Number(gfPrice)
    const { data } = await app.payment.getGfServiceRate(gfPrice)
    const payPassword = app.encryption.get_encryption(choices.chance(0.1) ? '111111' : '123456')
    await app.diamonds.userRecharge({ gfPrice, gfPricePay: data.gfPriceEnd, payPassword })
    notes.bought = (notes.bought ?? 0) + Number(gfPrice) * 50
    notes.wanted = 0
  },
  async check(payer) {
    while (payer.notes.wanted)
      await trial.pay(payer).catch(() => {})
    expect(diamondsOf(payer.user.id)).toBe(Math.round(payer.notes.bought ?? 0))
  },
}
