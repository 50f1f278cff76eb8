import type { Stored } from '../world/collection'
import type { Amount } from './amounts'
import type { OrderReply, PaymentMethod, PaymentState } from '@/wire/bank'
import { randomBytes } from 'node:crypto'
import Big from 'big.js'
import { PAYMENT_DEADLINE_MS, PAYMENT_FAILED, PAYMENT_REFUNDED, PAYMENT_SUCCEEDED } from '@/wire/bank'
import { ACTION } from '@/wire/packets'
import { channel as messageChannel } from '../channel'
import { defineDelayedJob, now } from '../clock'
import { createReplyWithExtraFields } from '../kernel'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { ensureAtMostTwoDecimals, formatAmount, isPriceUnchanged } from './amounts'
import { createOrderNumber } from './orderNumber'
import { createPriceChangedRefusal } from './priceChanged'

/**
 * The payment of an order in money. The app knows `number` as `mvrxOrderNo`. When it's paid, the handlers of `area` are
 * called with `about`, which says what was bought.
 */
export interface Payment extends Stored {
  uid: number
  number: string
  area: string
  about: unknown
  sum: string
  /** `title` and `kind` are for the payer's log: the text of the entry, and its tab (one of `MONEY_CATEGORIES`). */
  title: string
  kind: number
  orderType: number
  state: PaymentState['state']
  channel: string
  until: number
  /** The amount refunded so far */
  returned: string
}

/**
 * One attempt to pay for an order, with one payment method. An order may have several open ones, and money may arrive
 * for each, even late.
 */
export interface Charge extends Stored {
  payment: number
  channel: string
  sum: string
  /** By this text the payment app and the server identify the attempt to pay. It can't be guessed. */
  secret: string
  card?: number
  state: 'open' | 'done' | 'failed' | 'cancelled'
}

export interface MoneyLogRecord extends Stored {
  uid: number
  kind: number
  title: string
  channel: string
  /** What happened to the money: 1 paid, 2 refunded, 3 the payment failed */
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
  /** Delivers what was paid for. If it throws, the money is refunded, so it must throw before it changes anything. */
  paid: (about: About, payment: Readonly<Payment>) => void
  /** Called when an unpaid payment expires, or its order was cancelled. */
  expired?: (about: About, payment: Readonly<Payment>) => void
}

export interface PaymentRequest<About> {
  uid: number
  sum: Amount
  title: string
  /** The tab of the payer's log that lists this payment: one of `MONEY_CATEGORIES` */
  kind: number
  about: About
  channel: string
  /** The kind of order. The payer's log contains it, so that the app can display details of a membership. */
  orderType?: number
  /**
   * The order's own number, if it has one. Opening a payment again with the same number continues the first payment, so
   * that the order is paid only once.
   */
  number?: string
  /**
   * Whether to continue the user's unpaid payment with the same `about`, if there is one, instead of creating another
   */
  continues?: boolean
  /** The price that the user has seen, as the app sent it. If it has changed since, `open` throws. */
  shown?: string
  /** When the payment expires */
  until?: number
}

/** What the app needs to pay: the order number, and in `info` the data for the payment method */
export interface OpenedPayment {
  number: string
  info: string
}

const PAYMENT_METHODS: PaymentMethod[] = ['alipay', 'wxpay', 'fastpay']

const paymentHandlers = new Map<string, PaymentHandlers<any>>()

/**
 * Creates the data for a payment method. "alipay" and "wxpay" open their apps with it; for a card, the app requests a
 * code with it.
 */
function methodDataFor({ number, sum, title }: Readonly<Payment>, { channel, secret }: Readonly<Charge>): string {
  if (channel === 'alipay')
    return String(new URLSearchParams({ out_trade_no: number, total_amount: sum, subject: title, order: secret }))
  if (channel === 'wxpay')
    return JSON.stringify({ ghId: 'gh_mivora', cashierUrl: `pages/cashier?order=${secret}` })
  return JSON.stringify({ mvrxOrderNo: number })
}

const isOpen = ({ state }: Readonly<Payment>) => state !== 'paid' && state !== 'expired'

/** Updates an unpaid payment when the user opens it again. Throws when it's paid, expired or somebody else's. */
function continuePayment(payment: Readonly<Payment>, { uid, sum, channel, title, about }: PaymentRequest<unknown>, until: number): Readonly<Payment> {
  if (payment.uid !== uid)
    throw new Refusal('订单不存在')
  if (payment.state === 'paid')
    throw new Refusal('订单已支付')
  if (!isOpen(payment))
    throw new Refusal('订单已关闭')
  return payments.change(payment.id, { sum: formatAmount(sum), channel, title, about, until, state: 'waiting' })
}

/**
 * Closes an unpaid payment, because its time is over or its order was cancelled. Money that still arrives is refunded.
 */
export function closeUnpaidPayment(number: string): void {
  const payment = findPayment(number)
  if (!payment || !isOpen(payment))
    return
  payments.change(payment.id, { state: 'expired' })
  paymentHandlers.get(payment.area)?.expired?.(payment.about, payment)
}

/** Expires payments at their deadline, except those that were opened again since and got more time. */
const expiry = defineDelayedJob('paymentExpires', (id: number) => {
  const payment = payments.get(id)
  if (payment && payment.until <= now())
    closeUnpaidPayment(payment.number)
})

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const findOpenPayment = (area: string, { uid, about }: PaymentRequest<unknown>) =>
  paymentsOfUser(uid).find(one => isOpen(one) && one.area === area && isEqual(one.about, about))?.number

/**
 * Registers an area that takes payments: `const tickets = registerPaymentHandlers('trainTickets', { paid(order) { … } })`
 * at the top level of its module, because payments from before a restart need the handlers, too. An endpoint then
 * returns `toOpenedPaymentReply(tickets.open({ … }))`.
 */
export function registerPaymentHandlers<About>(area: string, handlers: PaymentHandlers<About>) {
  if (paymentHandlers.has(area))
    throw new Error(`two areas take payments as ${area}`)
  paymentHandlers.set(area, handlers)
  return {
    isPaid: (uid: number, about: About): boolean =>
      paymentsOfUser(uid).some(one => one.area === area && one.state === 'paid' && isEqual(one.about, about)),
    open(request: PaymentRequest<About>): OpenedPayment {
      const { uid, sum, title, kind, about, channel, orderType = 0, shown, until = now() + PAYMENT_DEADLINE_MS } = request
      const number = request.number ?? ((request.continues && findOpenPayment(area, request)) || createOrderNumber())
      if (!PAYMENT_METHODS.includes(channel as PaymentMethod))
        throw new Refusal('支付方式不可用')
      if (ensureAtMostTwoDecimals(sum).lte(0))
        throw new Refusal('金额有误')
      if (shown !== undefined && !isPriceUnchanged(sum, shown))
        throw createPriceChangedRefusal()
      const existing = findPayment(number)
      const payment = existing
        ? continuePayment(existing, request, until)
        : payments.add({ uid, number, area, about, sum: formatAmount(sum), title, kind, orderType, channel, state: 'waiting', until, returned: '0.00' })
      expiry.scheduleAt(until, payment.id)
      const charge = charges.add({ payment: payment.id, channel, sum: payment.sum, secret: randomBytes(16).toString('hex'), state: 'open' })
      return { number, info: methodDataFor(payment, charge) }
    },
  }
}

/**
 * Creates the reply to a request that opened a payment: `data` is for the payment method, `mvrxOrderNo` identifies the
 * order.
 */
export const toOpenedPaymentReply = ({ number, info }: OpenedPayment) => createReplyWithExtraFields<OrderReply>(info, { mvrxOrderNo: number })

function logMoney({ uid, kind, title, orderType, number }: Readonly<Payment>, type: number, sum: string, channel: string): void {
  moneyLog.add({ uid, kind, title, channel, type, sum, orderType, number, time: now() })
}

/**
 * Refunds a payment: the given sum, or all that is left. Throws when the payment isn't paid or less is left. `title` is
 * the text in the payer's log if the refund is only for a part of what was bought.
 */
export function refundPayment(number: string, sum?: Amount, title?: string): void {
  const payment = findPayment(number)
  if (payment?.state !== 'paid')
    throw new Refusal('订单未支付')
  const refundable = new Big(payment.sum).minus(payment.returned)
  const refund = sum === undefined ? refundable : ensureAtMostTwoDecimals(sum)
  if (refund.gt(refundable) || refund.lt(0))
    throw new Refusal('退款金额有误')
  if (refund.eq(0))
    return
  payments.change(payment.id, { returned: formatAmount(refund.plus(payment.returned)) })
  logMoney({ ...payment, title: title ?? payment.title }, PAYMENT_REFUNDED, formatAmount(refund), payment.channel)
}

/**
 * Notifies the payer's devices whether a payment succeeded. Not for "alipay", whose app reports that to ours directly.
 */
function notifyPayer({ uid, number }: Readonly<Payment>, channel: string, isPaid: boolean): void {
  if (channel === 'alipay')
    return
  const action = channel === 'fastpay'
    ? isPaid ? ACTION.cardPaid : ACTION.cardFailed
    : isPaid ? ACTION.wechatPaid : ACTION.wechatFailed
  messageChannel.deliver(uid, { action: String(action), sender: '0', receiver: String(uid), content: JSON.stringify({ mvrxOrderNo: number }), timestamp: now() })
}

/** Delivers what was paid for. Returns false if that failed, so that the money must be refunded. */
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

export const findChargeBySecret = (secret: string) => chargesBySecret(secret).at(0)
export const paymentOfCharge = ({ payment }: Readonly<Charge>): Readonly<Payment> => payments.get(payment)!

/** `isQuiet`: don't notify the payer's phone, to try out a lost notification. */
export interface NotifyOptions { isQuiet?: boolean }

/**
 * Handles money that has arrived for an attempt to pay. Delivers the order once; refunds money that comes twice, late,
 * in the wrong amount, or for something that can't be delivered.
 */
export function acceptOrRefundPayment(secret: string, { isQuiet = false }: NotifyOptions = {}): void {
  const charge = findChargeBySecret(secret)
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

/**
 * Ends an attempt to pay that failed or was cancelled, and notifies the payer. The order can still be paid. An abandoned
 * attempt, which its payment app may end much later, ends silently: a later one may still succeed. Cards are charged
 * right after the payer has entered the code, so their result is always awaited.
 */
export function endPaymentAttempt(secret: string, state: 'failed' | 'cancelled', { isQuiet = false }: NotifyOptions = {}): void {
  const charge = findChargeBySecret(secret)
  if (charge?.state !== 'open')
    return
  const payment = paymentOfCharge(charge)
  charges.change(charge.id, { state })
  if (state === 'failed')
    logMoney(payment, PAYMENT_FAILED, charge.sum, charge.channel)
  const isAwaited = charge.card !== undefined || charge.id === chargesOf(payment.id).at(-1)?.id
  if (!isOpen(payment) || !isAwaited)
    return
  payments.change(payment.id, { state: 'failed' })
  if (!isQuiet)
    notifyPayer(payment, charge.channel, false)
}

/** Returns the user's payment with this order number; throws when there is none, or it's somebody else's. */
export function getOwnPayment(uid: number, number: string): Readonly<Payment> {
  const payment = findPayment(number)
  if (payment?.uid !== uid)
    throw new Refusal('订单不存在')
  return payment
}

const openCardCharges = (payment: Readonly<Payment>) => chargesOf(payment.id).filter(({ channel, state }) => channel === 'fastpay' && state === 'open')
/** Returns the latest open attempt to pay an order by card. */
export const findLatestOpenCardCharge = (payment: Readonly<Payment>) => openCardCharges(payment).at(-1)
/**
 * Returns the open attempt to pay by card for which a code was sent. It needn't be the latest: the user may have
 * reopened the payment sheet since, and still enters the code.
 */
export const findChargeAwaitingCode = (payment: Readonly<Payment>) => openCardCharges(payment).findLast(({ card }) => card)

/** Stores with which card this attempt pays. Call it when sending the code: `findChargeAwaitingCode` relies on it. */
export const assignCardToCharge = (charge: Readonly<Charge>, card: number): void => void charges.change(charge.id, { card })
