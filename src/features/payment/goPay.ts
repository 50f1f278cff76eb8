import type { OrderPaymentResult } from './pendingOrders'
import type { OrderReply, PaymentMethod } from '@/wire/bank'
import { readJson } from '@/common/json'
import { readFields } from '@/common/schema'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { payByAlipay, payByWechat } from '@/platform/paymentApps'
import { onPaymentResult } from './paymentResults'
import { addPendingOrder, fetchPaymentState, pauseOrderChecksWhile, removePendingOrder, reportPaymentOutcome, waitForPaymentOutcome } from './pendingOrders'

/**
 * 200: paid. 202: the server doesn't know yet. 400: the payment couldn't be started; nothing was paid. 410: the order
 * is closed; money that still arrives is refunded. 500: failed or refused. 0: the user went back to choose another
 * method.
 */
export interface PayResult {
  code: 200 | 202 | 400 | 410 | 500 | 0
  msg: string
}

/** Sent when requesting the code for a card payment */
export type QuickPayOrder = Record<string, unknown> & { mvrxOrderNo: string }
/**
 * Lets the user confirm a card payment with a code. Returns "unsure" if the user left after a code whose response got
 * lost. `known` is aborted when the server has reported the result, which closes the question.
 */
export type ConfirmCardPayment = (order: QuickPayOrder, known: AbortSignal) => Promise<'confirmed' | 'unsure' | 'cancelled'>

const NAMES = { alipay: '支付宝支付', wxpay: '微信支付', fastpay: 'Orvane支付', jlAlipay: '' } as const
const RESULT_TIMEOUT_MS = 30_000
/** Shorter when the user returns from the payment app without a result, because nothing was probably paid. */
const SHORT_TIMEOUT_MS = 6000

const createSuccess = (channel: PaymentMethod): PayResult => ({ code: 200, msg: `${NAMES[channel]}成功` })

/**
 * Creates the result of a failed payment. Money paid for an order that has been closed meanwhile is refunded, which
 * isn't a failure.
 */
async function createFailure(channel: PaymentMethod, orderNumber: string | undefined, detail = ''): Promise<PayResult> {
  if (orderNumber && await fetchPaymentState(orderNumber) === 'expired')
    return { code: 410, msg: '订单已取消' }
  hint_text(`${NAMES[channel]}失败`)
  return { code: 500, msg: `${NAMES[channel]}失败${detail}` }
}

function createStartFailure(channel: PaymentMethod): PayResult {
  const msg = `调起${NAMES[channel]}失败`
  hint_text(msg)
  return { code: 400, msg }
}

/** Waits until the server reports the result of the payment. */
type WaitForResult = (timeoutMs?: number) => Promise<OrderPaymentResult>

async function toPayResult(channel: PaymentMethod, orderNumber: string | undefined, settled: OrderPaymentResult): Promise<PayResult> {
  if (settled === 'waiting')
    return { code: 202, msg: '' }
  return settled === 'failed' ? createFailure(channel, orderNumber) : createSuccess(channel)
}

async function payWithAlipay(order: string, orderNumber: string | undefined, untilKnown: WaitForResult): Promise<PayResult> {
  const { outcome, record } = await payByAlipay(order)
  if (outcome === 'missing')
    return createStartFailure('alipay')
  // No order number to check with the server: trust the payment app.
  if (outcome === 'paid' && !orderNumber)
    return createSuccess('alipay')
  if (outcome === 'paid')
    return toPayResult('alipay', orderNumber, await untilKnown())
  // The payment may have succeeded even if the payment app reports a failure.
  const settled = orderNumber ? await untilKnown(outcome === 'left' ? SHORT_TIMEOUT_MS : 1000) : 'failed'
  if (settled === 'paid' || (settled === 'waiting' && outcome === 'left'))
    return toPayResult('alipay', orderNumber, settled)
  return createFailure('alipay', orderNumber, `:${JSON.stringify(record ?? { outcome })}`)
}

async function payWithWechat(order: string, orderNumber: string | undefined, untilKnown: WaitForResult): Promise<PayResult> {
  const { ghId = '', cashierUrl = '' } = readFields(order, { ghId: 'text', cashierUrl: 'text' }) ?? {}
  // The result may arrive before the user returns from the payment app.
  let early: boolean | undefined
  const stop = onPaymentResult('wxpay', orderNumber, isPaid => early = isPaid)
  const { outcome } = await payByWechat(ghId, cashierUrl)
  stop()
  if (outcome === 'missing')
    return createStartFailure('wxpay')
  if (early !== undefined)
    return toPayResult('wxpay', orderNumber, early ? 'paid' : 'failed')
  return toPayResult('wxpay', orderNumber, await untilKnown(outcome === 'left' ? SHORT_TIMEOUT_MS : RESULT_TIMEOUT_MS))
}

async function payWithCard(order: string, confirm: ConfirmCardPayment, untilKnown: WaitForResult): Promise<PayResult> {
  const record = readJson<QuickPayOrder>(order)
  if (!record?.mvrxOrderNo)
    return createStartFailure('fastpay')
  // The card may be charged even if the response to its code got lost.
  const known = new AbortController()
  let early: boolean | undefined
  const stop = onPaymentResult('fastpay', record.mvrxOrderNo, (isPaid) => {
    early = isPaid
    known.abort()
  })
  const answer = await confirm(record, known.signal)
  stop()
  if (early !== undefined)
    return toPayResult('fastpay', record.mvrxOrderNo, early ? 'paid' : 'failed')
  if (answer === 'cancelled')
    return { code: 0, msg: '' }
  return toPayResult('fastpay', record.mvrxOrderNo, await untilKnown(answer === 'unsure' ? SHORT_TIMEOUT_MS : RESULT_TIMEOUT_MS))
}

export interface GoPayOptions {
  confirm: ConfirmCardPayment
  /** Returns true once the user has left the page; a success is then shown as a message. */
  hasLeft?: () => boolean
  /** What is being paid for, as in `Bill` */
  what?: string
}

/** The number for asking the server about an order; undefined if the order has none */
export const orderNumberOf = (channel: PaymentMethod, { data, mvrxOrderNo }: OrderReply): string | undefined =>
  mvrxOrderNo || (channel === 'fastpay' ? readFields(data, { mvrxOrderNo: 'text' })?.mvrxOrderNo : undefined)

/** Runs a payment by the chosen method, for an order that the server has created. Only the server decides whether it's paid. */
export function go_pay(channel: PaymentMethod, order: OrderReply, { confirm, hasLeft, what }: GoPayOptions): Promise<PayResult> {
  return pauseOrderChecksWhile(async () => {
    const { data } = order
    const number = orderNumberOf(channel, order)
    if (number)
      addPendingOrder(number, what)
    // Doesn't wait if the user has left: the order is checked later with the other pending ones.
    const waitForResult: WaitForResult = async (timeoutMs = RESULT_TIMEOUT_MS) =>
      hasLeft?.() ? 'waiting' : withLoadingMask('支付中...', waitForPaymentOutcome(channel, number, timeoutMs))
    const result = channel === 'alipay'
      ? await payWithAlipay(data, number, waitForResult)
      : channel === 'wxpay' ? await payWithWechat(data, number, waitForResult) : await payWithCard(data, confirm, waitForResult)
    if (number && result.code === 200)
      hasLeft?.() ? reportPaymentOutcome(number, true) : removePendingOrder(number)
    return result
  })
}
