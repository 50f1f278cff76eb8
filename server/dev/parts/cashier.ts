import type { Routes } from '../../kernel'
import { readFileSync } from 'node:fs'
import { closeFailedCharge, findCharge, handleIncomingPayment, paymentOfCharge } from '../../bank/payments'
import { defineScheduledJob, now } from '../../clock'
import { Refusal } from '../../refusal'

/** Payment apps that the phone lacks, to try out what happens then */
const missing = new Set<string>()

const LATE_MS = 15_000
const payLate = defineScheduledJob('paidLate', (secret: string) => handleIncomingPayment(secret))

const outcomes: Record<string, (secret: string) => void> = {
  pay: secret => handleIncomingPayment(secret),
  /** The money arrives only after the user has returned to the app. */
  late: secret => payLate.scheduleAt(now() + LATE_MS, secret),
  /** The app gets no notification, as if it was offline. */
  unheard: secret => handleIncomingPayment(secret, { isQuiet: true }),
  cancel: secret => closeFailedCharge(secret, 'cancelled'),
  fail: secret => closeFailedCharge(secret, 'failed'),
}

/** Simulates the payment apps in a browser. */
export function cashierPanelRoutes({ open }: Routes) {
  open.get('/dev/cashier/:app', ({ fields, reply }) => {
    if (missing.has(fields.text('app')))
      return reply.code(404).send()
    return reply.type('text/html; charset=utf-8').send(readFileSync(new URL('../cashier.html', import.meta.url)))
  })
  open.get('/dev/charge', ({ fields }) => {
    const charge = findCharge(fields.text('order'))
    if (!charge)
      throw new Refusal('订单不存在', 404)
    return { sum: charge.sum, title: paymentOfCharge(charge).title }
  })
  open.post('/dev/charge', ({ fields }) => outcomes[fields.text('way')]?.(fields.text('order')))
  open.get('/dev/missingApps', () => [...missing])
  open.post('/dev/missingApps', ({ fields }) => {
    missing.clear()
    fields.list<string>('apps').forEach(app => missing.add(app))
  })
}
