import type { Routes } from '../../kernel'
import { readFileSync } from 'node:fs'
import { acceptOrRefundPayment, endPaymentAttempt, findChargeBySecret, paymentOfCharge } from '../../bank/payments'
import { defineDelayedJob, now } from '../../clock'
import { Refusal } from '../../refusal'

/** Payment apps that count as not installed, to try out what the app does then */
const missingApps = new Set<string>()

const LATE_MS = 15_000
const delayedPayment = defineDelayedJob('paidLate', (secret: string) => acceptOrRefundPayment(secret))

const outcomes: Record<string, (secret: string) => void> = {
  pay: secret => acceptOrRefundPayment(secret),
  /** The payment arrives only after 15 seconds, when the user has returned to the app. */
  late: secret => delayedPayment.scheduleAt(now() + LATE_MS, secret),
  /** The payment arrives, but the app gets no notification, as if it was offline. */
  unheard: secret => acceptOrRefundPayment(secret, { isQuiet: true }),
  cancel: secret => endPaymentAttempt(secret, 'cancelled'),
  fail: secret => endPaymentAttempt(secret, 'failed'),
}

/** Serves a page that stands in for the payment apps in a browser, and pays or cancels as chosen there. */
export function cashierPanelRoutes({ open }: Routes) {
  open.get('/dev/cashier/:app', ({ fields, reply }) => {
    if (missingApps.has(fields.text('app')))
      return reply.code(404).send()
    return reply.type('text/html; charset=utf-8').send(readFileSync(new URL('../cashier.html', import.meta.url)))
  })
  open.get('/dev/charge', ({ fields }) => {
    const charge = findChargeBySecret(fields.text('order'))
    if (!charge)
      throw new Refusal('订单不存在', 404)
    return { sum: charge.sum, title: paymentOfCharge(charge).title }
  })
  open.post('/dev/charge', ({ fields }) => outcomes[fields.text('way')]?.(fields.text('order')))
  open.get('/dev/missingApps', () => [...missingApps])
  open.post('/dev/missingApps', ({ fields }) => {
    missingApps.clear()
    fields.list<string>('apps').forEach(app => missingApps.add(app))
  })
}
