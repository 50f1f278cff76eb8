import type { Routes } from '../../kernel'
import { readFileSync } from 'node:fs'
import { chargeBy, endCharge, paymentOf, receiveMoney } from '../../bank/payments'
import { due, now } from '../../clock'
import { Refusal } from '../../refusal'

/** The payment apps that the phone doesn't have, when somebody wants to see what happens then */
const missing = new Set<string>()

const LATE_MS = 15_000
const payLate = due('paidLate', (secret: string) => receiveMoney(secret))

const ways: Record<string, (secret: string) => void> = {
  pay: secret => receiveMoney(secret),
  /** The money comes when the user has long been back. */
  late: secret => payLate.at(now() + LATE_MS, secret),
  /** The app's channel is closed just then, and it hears nothing. */
  unheard: secret => receiveMoney(secret, { isQuiet: true }),
  cancel: secret => endCharge(secret, 'cancelled'),
  fail: secret => endCharge(secret, 'failed'),
}

/** The payment apps, as far as a browser can play them */
export function cashier({ open }: Routes) {
  open.get('/dev/cashier/:app', ({ fields, reply }) => {
    if (missing.has(fields.text('app')))
      return reply.code(404).send()
    return reply.type('text/html; charset=utf-8').send(readFileSync(new URL('../cashier.html', import.meta.url)))
  })
  open.get('/dev/charge', ({ fields }) => {
    const charge = chargeBy(fields.text('order'))
    if (!charge)
      throw new Refusal('订单不存在', 404)
    return { sum: charge.sum, title: paymentOf(charge).title }
  })
  open.post('/dev/charge', ({ fields }) => ways[fields.text('way')]?.(fields.text('order')))
  open.get('/dev/missingApps', () => [...missing])
  open.post('/dev/missingApps', ({ fields }) => {
    missing.clear()
    fields.list<string>('apps').forEach(app => missing.add(app))
  })
}
