import type { Stored } from '../world/collection'
import type { Amount } from './amounts'
import type { OrderReply, PaymentMethod, PaymentState } from '@/wire/bank'
import { randomBytes } from 'node:crypto'
import Big from 'big.js'
import { PAYMENT_DEADLINE_MS, PAYMENT_FAILED, PAYMENT_REFUNDED, PAYMENT_SUCCEEDED } from '@/wire/bank'
import { ACTION } from '@/wire/packets'
import { channel as messageChannel } from '../channel'
import { defineScheduledJob, now } from '../clock'
import { createReplyWithFields } from '../kernel'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { formatAmount, isSameAmount, toExactAmount } from './amounts'
import { createOrderNumber } from './orderNumber'
import { createPriceChangedRefusal } from './priceChanged'

/**
 * An order's payment in money. `number` is its `mvrxOrderNo`; `area` names the handlers to call when it's paid, with
 * `about` as the argument.
 */
export interface Payment extends Stored {
  uid: number
  number: string
  area: string
  about: unknown
  sum: string
  /** The title in the payer's log, and its tab: one of `MONEY_CATEGORIES` */
  title: string
  kind: number
  orderType: number
  state: PaymentState['state']
  channel: string
  until: number
  /** The amount refunded so far */
  returned: string
}

/** One attempt to pay, with one payment method. Several may be open, and money may arrive for each, even late. */
export interface Charge extends Stored {
  payment: number
  channel: string
  sum: string
  /** Identifies the attempt to the payment app; can't be guessed. */
  secret: string
  card?: number
  state: 'open' | 'done' | 'failed' | 'cancelled'
}

export interface MoneyLogRecord extends Stored {
  uid: number
  kind: number
  title: string
  channel: string
  /** 1: paid, 2: refunded, 3: failed */
  type: number
  sum: string
  orderType: number
  number: string
  time: number
}

export const payments = defineCollection<Payment>('payments')
const paymentsByNumber = payments.index(({ number }) => number)
const paymentsOfUser = payments.index(({ uid }) => uid)
export const findPayment = (number: string) => paymentsByNumber(number).at(0)
const charges = defineCollection<Charge>('charges')
const chargesBySecret = charges.index(({ secret }) => secret)
const chargesOf = charges.index(({ payment }) => payment)
export const moneyLog = defineCollection<MoneyLogRecord>('moneyLines')
export const moneyLogOf = moneyLog.index(({ uid }) => uid)

interface PaymentHandlers<About> {
  /** Delivers what was paid for. If it throws a `Refusal` before changing anything, the money is refunded. */
  paid: (about: About, payment: Readonly<Payment>) => void
  /** The order wasn't paid in time. */
  expired?: (about: About, payment: Readonly<Payment>) => void
}

export interface PaymentRequest<About> {
  uid: number
  sum: Amount
  title: string
  /** One of `MONEY_CATEGORIES` */
  kind: number
  about: About
  channel: string
  /** By which the app's pages tell kinds of orders apart */
  orderType?: number
  /**
   * The area's own order number. Opening a payment for the same number again continues the first one, so that it's paid
   * only once.
   */
  number?: string
  /** Continue the user's open payment for the same thing, at the current price, instead of creating another. */
  continues?: boolean
  /** The price that the user has seen, as the app sent it. If it has changed since, the payment isn't opened. */
  shown?: string
  /** When the payment expires */
  until?: number
}

/** `info` is the data that the payment method needs. */
export interface OpenedPayment {
  number: string
  info: string
}

const PAYMENT_METHODS: PaymentMethod[] = ['alipay', 'wxpay', 'fastpay']

const paymentHandlers = new Map<string, PaymentHandlers<any>>()

/** The data that each payment method needs: two open their app with it, the card payment asks for a code. */
function methodDataFor({ number, sum, title }: Readonly<Payment>, { channel, secret }: Readonly<Charge>): string {
  if (channel === 'alipay')
    return String(new URLSearchParams({ out_trade_no: number, total_amount: sum, subject: title, order: secret }))
  if (channel === 'wxpay')
    return JSON.stringify({ ghId: 'gh_mivora', cashierUrl: `pages/cashier?order=${secret}` })
  return JSON.stringify({ mvrxOrderNo: number })
}

const isOpen = ({ state }: Readonly<Payment>) => state !== 'paid' && state !== 'expired'

/** Updates an open payment when the same order is opened again. */
function continuePayment(payment: Readonly<Payment>, { uid, sum, channel, title, about }: PaymentRequest<unknown>, until: number): Readonly<Payment> {
  if (payment.uid !== uid)
    throw new Refusal('订单不存在')
  if (payment.state === 'paid')
    throw new Refusal('订单已支付')
  if (!isOpen(payment))
    throw new Refusal('订单已关闭')
  return payments.change(payment.id, { sum: formatAmount(sum), channel, title, about, until, state: 'waiting' })
}

/** Expires an open payment. Money that still arrives is refunded. */
export function expirePayment(number: string): void {
  const payment = findPayment(number)
  if (!payment || !isOpen(payment))
    return
  payments.change(payment.id, { state: 'expired' })
  paymentHandlers.get(payment.area)?.expired?.(payment.about, payment)
}

/** The payment may have been opened again since, with more time to pay. */
const expiry = defineScheduledJob('paymentExpires', (id: number) => {
  const payment = payments.get(id)
  if (payment && payment.until <= now())
    expirePayment(payment.number)
})

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const findOpenPayment = (area: string, { uid, about }: PaymentRequest<unknown>) =>
  paymentsOfUser(uid).find(one => isOpen(one) && one.area === area && isSame(one.about, about))?.number

/**
 * Registers an area that takes payments: `const tickets = registerPaymentArea('trainTickets', { paid(order) { … } })`
 * at the top level of its module, because payments from before a restart need the handlers, too. An endpoint then
 * returns `toOrderReply(tickets.open({ … }))`.
 */
export function registerPaymentArea<About>(area: string, listener: PaymentHandlers<About>) {
  if (paymentHandlers.has(area))
    throw new Error(`two areas take payments as ${area}`)
  paymentHandlers.set(area, listener)
  return {
    isPaid: (uid: number, about: About): boolean =>
      paymentsOfUser(uid).some(one => one.area === area && one.state === 'paid' && isSame(one.about, about)),
    open(offer: PaymentRequest<About>): OpenedPayment {
      const { uid, sum, title, kind, about, channel, orderType = 0, shown, until = now() + PAYMENT_DEADLINE_MS } = offer
      const number = offer.number ?? ((offer.continues && findOpenPayment(area, offer)) || createOrderNumber())
      if (!PAYMENT_METHODS.includes(channel as PaymentMethod))
        throw new Refusal('支付方式不可用')
      if (toExactAmount(sum).lte(0))
        throw new Refusal('金额有误')
      if (shown !== undefined && !isSameAmount(sum, shown))
        throw createPriceChangedRefusal()
      const existing = findPayment(number)
      const payment = existing
        ? continuePayment(existing, offer, until)
        : payments.add({ uid, number, area, about, sum: formatAmount(sum), title, kind, orderType, channel, state: 'waiting', until, returned: '0.00' })
      expiry.scheduleAt(until, payment.id)
      const charge = charges.add({ payment: payment.id, channel, sum: payment.sum, secret: randomBytes(16).toString('hex'), state: 'open' })
      return { number, info: methodDataFor(payment, charge) }
    },
  }
}

/** The reply to an order: `data` is for the payment method, `mvrxOrderNo` identifies the order. */
export const toOrderReply = ({ number, info }: OpenedPayment) => createReplyWithFields<OrderReply>(info, { mvrxOrderNo: number })

function logMoney({ uid, kind, title, orderType, number }: Readonly<Payment>, type: number, sum: string, channel: string): void {
  moneyLog.add({ uid, kind, title, channel, type, sum, orderType, number, time: now() })
}

/** Refunds a payment, fully or in part, and logs it. Throws when it would exceed what was paid. */
export function refundPayment(number: string, sum?: Amount): void {
  const payment = findPayment(number)
  if (payment?.state !== 'paid')
    throw new Refusal('订单未支付')
  const left = new Big(payment.sum).minus(payment.returned)
  const given = sum === undefined ? left : toExactAmount(sum)
  if (given.gt(left) || given.lt(0))
    throw new Refusal('退款金额有误')
  if (given.eq(0))
    return
  payments.change(payment.id, { returned: formatAmount(given.plus(payment.returned)) })
  logMoney(payment, PAYMENT_REFUNDED, formatAmount(given), payment.channel)
}

/** Notifies the payer's devices of the result. Not for "alipay", whose app reports it to ours directly. */
function notifyPayer({ uid, number }: Readonly<Payment>, channel: string, isPaid: boolean): void {
  if (channel === 'alipay')
    return
  const action = channel === 'fastpay'
    ? isPaid ? ACTION.cardPaid : ACTION.cardFailed
    : isPaid ? ACTION.wechatPaid : ACTION.wechatFailed
  messageChannel.deliver(uid, { action: String(action), sender: '0', receiver: String(uid), content: JSON.stringify({ mvrxOrderNo: number }), timestamp: now() })
}

/** Calls the area's `paid` handler; returns whether it accepted the payment. */
function completeOrder(payment: Readonly<Payment>): boolean {
  try {
    paymentHandlers.get(payment.area)!.paid(payment.about, payment)
    return true
  }
  catch (error) {
    if (!(error instanceof Refusal))
      console.error(payment.area, payment.number, error)
    return false
  }
}

export const findCharge = (secret: string) => chargesBySecret(secret).at(0)
export const paymentOfCharge = ({ payment }: Readonly<Charge>): Readonly<Payment> => payments.get(payment)!

/** `isQuiet`: don't notify the payer's phone, to try out a lost notification. */
export interface NotifyOptions { isQuiet?: boolean }

/** Handles money that has arrived. An order accepts it once; money that comes twice, late or in the wrong amount is refunded. */
export function handleIncomingPayment(secret: string, { isQuiet = false }: NotifyOptions = {}): void {
  const charge = findCharge(secret)
  if (!charge || charge.state === 'done')
    return
  const payment = paymentOfCharge(charge)
  charges.change(charge.id, { state: 'done' })
  logMoney(payment, PAYMENT_SUCCEEDED, charge.sum, charge.channel)
  const isExpected = isOpen(payment) && charge.sum === payment.sum
  if (isExpected)
    payments.change(payment.id, { state: 'paid', channel: charge.channel })
  const isAccepted = isExpected && completeOrder(payment)
  if (!isAccepted)
    logMoney(payment, PAYMENT_REFUNDED, charge.sum, charge.channel)
  if (isExpected && !isAccepted)
    payments.change(payment.id, { state: 'expired' })
  if (isExpected && !isQuiet)
    notifyPayer(payment, charge.channel, isAccepted)
}

/** Ends an attempt to pay that failed or was cancelled. The order can still be paid. */
export function closeFailedCharge(secret: string, state: 'failed' | 'cancelled', { isQuiet = false }: NotifyOptions = {}): void {
  const charge = findCharge(secret)
  if (charge?.state !== 'open')
    return
  const payment = paymentOfCharge(charge)
  charges.change(charge.id, { state })
  if (state === 'failed')
    logMoney(payment, PAYMENT_FAILED, charge.sum, charge.channel)
  if (!isOpen(payment))
    return
  payments.change(payment.id, { state: 'failed' })
  if (!isQuiet)
    notifyPayer(payment, charge.channel, false)
}

/** Returns a user's own payment; throws for anybody else's. */
export function getOwnPayment(uid: number, number: string): Readonly<Payment> {
  const payment = findPayment(number)
  if (payment?.uid !== uid)
    throw new Refusal('订单不存在')
  return payment
}

const openCharges = (payment: Readonly<Payment>) => chargesOf(payment.id).filter(({ channel, state }) => channel === 'fastpay' && state === 'open')
/** The latest open attempt to pay by card */
export const latestCardCharge = (payment: Readonly<Payment>) => openCharges(payment).at(-1)
/** The attempt for which a code was sent. The user may have reopened the payment sheet since, and still enters that code. */
export const chargeAwaitingCode = (payment: Readonly<Payment>) => openCharges(payment).findLast(({ card }) => card)

export const setChargeCard = (charge: Readonly<Charge>, card: number): void => void charges.change(charge.id, { card })
