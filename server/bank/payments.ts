import type { Stored } from '../world/collection'
import type { Sum } from './sums'
import type { OrderReply, PayChannel, PaymentState } from '@/wire/bank'
import { randomBytes } from 'node:crypto'
import Big from 'big.js'
import { FAILED, PAID, PAY_WITHIN_MS, RETURNED } from '@/wire/bank'
import { ACTION } from '@/wire/packets'
import { channel as line } from '../channel'
import { due, now } from '../clock'
import { withFields } from '../kernel'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'
import { orderNumber } from './numbers'
import { priceChanged } from './refusals'
import { isSameSum, sumText, toSum } from './sums'

/** An order that is paid in money. `number` is its `mvrxOrderNo`, `area` who is told that it was paid, with `about`. */
export interface Payment extends Stored {
  uid: number
  number: string
  area: string
  about: unknown
  sum: string
  /** What the payer reads in the log, and under which tab: one of `MONEY` */
  title: string
  kind: number
  orderType: number
  state: PaymentState['state']
  channel: string
  until: number
  /** What was given back of it */
  returned: string
}

/** One try to pay, by one channel. Several may stand open, and money may come by each of them, however late. */
export interface Charge extends Stored {
  payment: number
  channel: string
  sum: string
  /** Names it to the cashier; nobody guesses it. */
  secret: string
  card?: number
  state: 'open' | 'done' | 'failed' | 'cancelled'
}

export interface MoneyLine extends Stored {
  uid: number
  kind: number
  title: string
  channel: string
  /** 1 paid, 2 given back, 3 failed */
  type: number
  sum: string
  orderType: number
  number: string
  time: number
}

export const payments = collection<Payment>('payments')
const paymentsBy = payments.index(({ number }) => number)
const paymentsOf = payments.index(({ uid }) => uid)
export const paymentBy = (number: string) => paymentsBy(number).at(0)
const charges = collection<Charge>('charges')
const chargesBy = charges.index(({ secret }) => secret)
const chargesOf = charges.index(({ payment }) => payment)
export const moneyLines = collection<MoneyLine>('moneyLines')
export const moneyLinesOf = moneyLines.index(({ uid }) => uid)

interface Listener<About> {
  /** The order is paid. Refusing (`throw new Refusal`, before anything is changed) sends the money back. */
  paid: (about: About, payment: Readonly<Payment>) => void
  /** The time to pay has run out. */
  expired?: (about: About, payment: Readonly<Payment>) => void
}

export interface Offer<About> {
  uid: number
  sum: Sum
  title: string
  /** One of `MONEY` */
  kind: number
  about: About
  channel: string
  /** Where pages tell kinds of orders apart */
  orderType?: number
  /** The order's own number. Opened again under the same one, the payment goes on: it is paid once. */
  number?: string
  /** The same thing ordered again, while the first order is open, is the same order, at the price of now. */
  continues?: boolean
  /** The sum that the user was shown, as it came: an order with another one isn't opened. */
  shown?: string
  /** Until when it can be paid */
  until?: number
}

/** `info` is what the channel wants to know. */
export interface Opened {
  number: string
  info: string
}

const REAL: PayChannel[] = ['alipay', 'wxpay', 'fastpay']

const listeners = new Map<string, Listener<any>>()

/** What each channel is told: two hand it to their cashier, the third asks for a code. */
function infoFor({ number, sum, title }: Readonly<Payment>, { channel, secret }: Readonly<Charge>): string {
  if (channel === 'alipay')
    return String(new URLSearchParams({ out_trade_no: number, total_amount: sum, subject: title, order: secret }))
  if (channel === 'wxpay')
    return JSON.stringify({ ghId: 'gh_mivora', cashierUrl: `pages/cashier?order=${secret}` })
  return JSON.stringify({ mvrxOrderNo: number })
}

const isOpen = ({ state }: Readonly<Payment>) => state !== 'paid' && state !== 'expired'

/** The same order again, as it is now */
function goOn(known: Readonly<Payment>, { uid, sum, channel, title, about }: Offer<unknown>, until: number): Readonly<Payment> {
  if (known.uid !== uid)
    throw new Refusal('订单不存在')
  if (known.state === 'paid')
    throw new Refusal('订单已支付')
  if (!isOpen(known))
    throw new Refusal('订单已关闭')
  return payments.change(known.id, { sum: sumText(sum), channel, title, about, until, state: 'waiting' })
}

/** Nothing is taken for it any more: what still comes goes back. */
export function closePayment(number: string): void {
  const payment = paymentBy(number)
  if (!payment || !isOpen(payment))
    return
  payments.change(payment.id, { state: 'expired' })
  listeners.get(payment.area)?.expired?.(payment.about, payment)
}

/** Ordered again, a payment may have been given more time since this was planned. */
const expire = due('paymentExpires', (id: number) => {
  const payment = payments.get(id)
  if (payment && payment.until <= now())
    closePayment(payment.number)
})

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const openFor = (area: string, { uid, about }: Offer<unknown>) =>
  paymentsOf(uid).find(one => isOpen(one) && one.area === area && isSame(one.about, about))?.number

/**
 * Joins an area: `const tickets = paymentsFor('trainTickets', { paid(order) { … } })`, at the top of its module, then
 * `answerWith(tickets.open({ … }))` as the reply to the app. What is told of a payment survives a restart.
 */
export function paymentsFor<About>(area: string, listener: Listener<About>) {
  if (listeners.has(area))
    throw new Error(`two areas take payments as ${area}`)
  listeners.set(area, listener)
  return {
    isPaid: (uid: number, about: About): boolean =>
      paymentsOf(uid).some(one => one.area === area && one.state === 'paid' && isSame(one.about, about)),
    open(offer: Offer<About>): Opened {
      const { uid, sum, title, kind, about, channel, orderType = 0, shown, until = now() + PAY_WITHIN_MS } = offer
      const number = offer.number ?? ((offer.continues && openFor(area, offer)) || orderNumber())
      if (!REAL.includes(channel as PayChannel))
        throw new Refusal('支付方式不可用')
      if (toSum(sum).lte(0))
        throw new Refusal('金额有误')
      if (shown !== undefined && !isSameSum(sum, shown))
        throw priceChanged()
      const known = paymentBy(number)
      const payment = known
        ? goOn(known, offer, until)
        : payments.add({ uid, number, area, about, sum: sumText(sum), title, kind, orderType, channel, state: 'waiting', until, returned: '0.00' })
      expire.at(until, payment.id)
      const charge = charges.add({ payment: payment.id, channel, sum: payment.sum, secret: randomBytes(16).toString('hex'), state: 'open' })
      return { number, info: infoFor(payment, charge) }
    },
  }
}

/** The reply that creates an order: `data` is for the channel, `mvrxOrderNo` beside it names the order. */
export const answerWith = ({ number, info }: Opened) => withFields<OrderReply>(info, { mvrxOrderNo: number })

function write({ uid, kind, title, orderType, number }: Readonly<Payment>, type: number, sum: string, channel: string): void {
  moneyLines.add({ uid, kind, title, channel, type, sum, orderType, number, time: now() })
}

/** Gives back what was paid, or a part of it, and writes it into the log. Never more than was paid. */
export function refund(number: string, sum?: Sum): void {
  const payment = paymentBy(number)
  if (payment?.state !== 'paid')
    throw new Refusal('订单未支付')
  const left = new Big(payment.sum).minus(payment.returned)
  const given = sum === undefined ? left : toSum(sum)
  if (given.gt(left) || given.lt(0))
    throw new Refusal('退款金额有误')
  if (given.eq(0))
    return
  payments.change(payment.id, { returned: sumText(given.plus(payment.returned)) })
  write(payment, RETURNED, sumText(given), payment.channel)
}

/** The cashier of "alipay" answers the app itself. */
function tell({ uid, number }: Readonly<Payment>, channel: string, isPaid: boolean): void {
  if (channel === 'alipay')
    return
  const action = channel === 'fastpay'
    ? isPaid ? ACTION.cardPaid : ACTION.cardFailed
    : isPaid ? ACTION.wechatPaid : ACTION.wechatFailed
  line.deliver(uid, { action: String(action), sender: '0', receiver: String(uid), content: JSON.stringify({ mvrxOrderNo: number }), timestamp: now() })
}

/** Tells the area. What it doesn't take goes back. */
function isTaken(payment: Readonly<Payment>): boolean {
  try {
    listeners.get(payment.area)!.paid(payment.about, payment)
    return true
  }
  catch (error) {
    if (!(error instanceof Refusal))
      console.error(payment.area, payment.number, error)
    return false
  }
}

export const chargeBy = (secret: string) => chargesBy(secret).at(0)
export const paymentOf = ({ payment }: Readonly<Charge>): Readonly<Payment> => payments.get(payment)!

/** `isQuiet`: the payer's phone hears nothing, as when its channel is closed. */
export interface Ending { isQuiet?: boolean }

/** Money has come. An order takes it once; what comes twice, late or in another sum goes back. */
export function receiveMoney(secret: string, { isQuiet = false }: Ending = {}): void {
  const charge = chargeBy(secret)
  if (!charge || charge.state === 'done')
    return
  const payment = paymentOf(charge)
  charges.change(charge.id, { state: 'done' })
  write(payment, PAID, charge.sum, charge.channel)
  const isWanted = isOpen(payment) && charge.sum === payment.sum
  if (isWanted)
    payments.change(payment.id, { state: 'paid', channel: charge.channel })
  const taken = isWanted && isTaken(payment)
  if (!taken)
    write(payment, RETURNED, charge.sum, charge.channel)
  if (isWanted && !taken)
    payments.change(payment.id, { state: 'expired' })
  if (isWanted && !isQuiet)
    tell(payment, charge.channel, taken)
}

/** Nothing came: the card was refused, or the user thought better of it. The order can be paid anew. */
export function endCharge(secret: string, state: 'failed' | 'cancelled', { isQuiet = false }: Ending = {}): void {
  const charge = chargeBy(secret)
  if (charge?.state !== 'open')
    return
  const payment = paymentOf(charge)
  charges.change(charge.id, { state })
  if (state === 'failed')
    write(payment, FAILED, charge.sum, charge.channel)
  if (!isOpen(payment))
    return
  payments.change(payment.id, { state: 'failed' })
  if (!isQuiet)
    tell(payment, charge.channel, false)
}

/** The order of somebody, by its number */
export function ownPayment(uid: number, number: string): Readonly<Payment> {
  const payment = paymentBy(number)
  if (payment?.uid !== uid)
    throw new Refusal('订单不存在')
  return payment
}

const openCharges = (payment: Readonly<Payment>) => chargesOf(payment.id).filter(({ channel, state }) => channel === 'fastpay' && state === 'open')
/** The newest open try by card; the card that pays it is written to it. */
export const openCharge = (payment: Readonly<Payment>) => openCharges(payment).at(-1)
/** The one that a code was sent for. The sheet may have been opened again since, and waits for the same code. */
export const chargeWithCard = (payment: Readonly<Payment>) => openCharges(payment).findLast(({ card }) => card)

export const chooseCard = (charge: Readonly<Charge>, card: number): void => void charges.change(charge.id, { card })
