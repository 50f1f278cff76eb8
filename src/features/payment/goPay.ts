import type { OrderPaymentResult } from './pendingPayments'
import type { OrderReply, PaymentMethod } from '@/wire/bank'
import { tryParseJson } from '@/common/json'
import { pickFieldsFromJson } from '@/common/schema'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { openAlipayPayment, openWechatMiniProgram } from '@/platform/paymentApps'
import { onPaymentResult } from './paymentResults'
import { addPendingPayment, completePaidOrder, fetchPaymentState, pauseOrderChecksWhile, waitForPaymentOutcome } from './pendingPayments'

/**
 * The result of a payment. `code` is 200: paid. 202: the server doesn't know yet. 400: the payment couldn't be started;
 * nothing was paid. 410: the order is closed; money that still arrives is refunded. 500: failed or refused. 0: the user
 * went back to choose another payment method.
 */
export interface PayResult {
  code: 200 | 202 | 400 | 410 | 500 | 0
  msg: string
}

/** The order's data for a card payment, as returned by the server; sent when requesting the confirmation code */
export type QuickPayOrder = Record<string, unknown> & { mvrxOrderNo: string }
/**
 * Asks the user for the code that confirms a card payment. Returns "unsure" if the user left after sending a code to
 * which no response came: the card may have been charged. `resultKnown` is aborted when the server has reported the
 * payment's result, which closes the dialog.
 */
export type ConfirmCardPayment = (order: QuickPayOrder, resultKnown: AbortSignal) => Promise<'confirmed' | 'unsure' | 'cancelled'>

const NAMES = { alipay: '支付宝支付', wxpay: '微信支付', fastpay: 'Orvane支付', jlAlipay: '' } as const
const RESULT_TIMEOUT_MS = 30_000
/**
 * How long to wait for the server's result if the user came back without completing the payment. Shorter, because
 * probably nothing was paid.
 */
const SHORT_TIMEOUT_MS = 6000

const createSuccess = (channel: PaymentMethod): PayResult => ({ code: 200, msg: `${NAMES[channel]}成功` })

/**
 * Shows that a payment has failed, and returns that result. It isn't a failure if the order has been paid meanwhile by
 * another attempt, or closed: money paid for a closed order is refunded.
 */
async function createFailure(channel: PaymentMethod, orderNumber: string | undefined, detail = ''): Promise<PayResult> {
  const state = orderNumber && await fetchPaymentState(orderNumber)
  if (state === 'paid')
    return createSuccess(channel)
  if (state === 'expired')
    return { code: 410, msg: '订单已取消' }
  hint_text(`${NAMES[channel]}失败`)
  return { code: 500, msg: `${NAMES[channel]}失败${detail}` }
}

function createStartFailure(channel: PaymentMethod): PayResult {
  const msg = `调起${NAMES[channel]}失败`
  hint_text(msg)
  return { code: 400, msg }
}

/** Waits until the server reports the payment's result; returns "waiting" if that takes too long. */
type WaitForResult = (timeoutMs?: number) => Promise<OrderPaymentResult>

async function toPayResult(channel: PaymentMethod, orderNumber: string | undefined, settled: OrderPaymentResult): Promise<PayResult> {
  if (settled === 'waiting')
    return { code: 202, msg: '' }
  return settled === 'failed' ? createFailure(channel, orderNumber) : createSuccess(channel)
}

async function payWithAlipay(order: string, orderNumber: string | undefined, waitForResult: WaitForResult): Promise<PayResult> {
  const { outcome, record } = await openAlipayPayment(order)
  if (outcome === 'missing')
    return createStartFailure('alipay')
  // Without an order number, the server can't be asked for the result: trusts the payment app.
  if (outcome === 'paid' && !orderNumber)
    return createSuccess('alipay')
  if (outcome === 'paid')
    return toPayResult('alipay', orderNumber, await waitForResult())
  // The payment may have succeeded even if the payment app reports a failure.
  const settled = orderNumber ? await waitForResult(outcome === 'left' ? SHORT_TIMEOUT_MS : 1000) : 'failed'
  if (settled === 'paid' || (settled === 'waiting' && outcome === 'left'))
    return toPayResult('alipay', orderNumber, settled)
  return createFailure('alipay', orderNumber, `:${JSON.stringify(record ?? { outcome })}`)
}

async function payWithWechat(order: string, orderNumber: string | undefined, waitForResult: WaitForResult): Promise<PayResult> {
  const { ghId = '', cashierUrl = '' } = pickFieldsFromJson(order, { ghId: 'text', cashierUrl: 'text' }) ?? {}
  // The server may report the result before the user returns from the payment app.
  let earlyResult: boolean | undefined
  const stop = onPaymentResult('wxpay', orderNumber, isPaid => earlyResult = isPaid)
  const { outcome } = await openWechatMiniProgram(ghId, cashierUrl)
  stop()
  if (outcome === 'missing')
    return createStartFailure('wxpay')
  if (earlyResult !== undefined)
    return toPayResult('wxpay', orderNumber, earlyResult ? 'paid' : 'failed')
  return toPayResult('wxpay', orderNumber, await waitForResult(outcome === 'left' ? SHORT_TIMEOUT_MS : RESULT_TIMEOUT_MS))
}

async function payWithCard(order: string, confirm: ConfirmCardPayment, waitForResult: WaitForResult): Promise<PayResult> {
  const record = tryParseJson<QuickPayOrder>(order)
  if (!record?.mvrxOrderNo)
    return createStartFailure('fastpay')
  // The card may be charged even if the response to the code got lost: also listens for the result from the server.
  const resultKnown = new AbortController()
  let earlyResult: boolean | undefined
  const stop = onPaymentResult('fastpay', record.mvrxOrderNo, (isPaid) => {
    earlyResult = isPaid
    resultKnown.abort()
  })
  const answer = await confirm(record, resultKnown.signal)
  stop()
  if (earlyResult !== undefined)
    return toPayResult('fastpay', record.mvrxOrderNo, earlyResult ? 'paid' : 'failed')
  if (answer === 'cancelled')
    return { code: 0, msg: '' }
  return toPayResult('fastpay', record.mvrxOrderNo, await waitForResult(answer === 'unsure' ? SHORT_TIMEOUT_MS : RESULT_TIMEOUT_MS))
}

export interface GoPayOptions {
  confirm: ConfirmCardPayment
  /** Whether the user has left the payment page. A success is then shown as a message, because no page waits for it. */
  hasLeft?: () => boolean
  /** Identifies what is bought, like `what` of `Bill` */
  what?: string
}

/**
 * Returns the number with which the server can be asked for an order's payment state; undefined if the order has none.
 */
export const orderNumberOf = (channel: PaymentMethod, { data, mvrxOrderNo }: OrderReply): string | undefined =>
  mvrxOrderNo || (channel === 'fastpay' ? pickFieldsFromJson(data, { mvrxOrderNo: 'text' })?.mvrxOrderNo : undefined)

/**
 * Lets the user pay an order that the server has created, with the chosen payment method: in a payment app, or by card
 * with a code. The order only counts as paid once the server says so.
 */
export function go_pay(channel: PaymentMethod, order: OrderReply, { confirm, hasLeft, what }: GoPayOptions): Promise<PayResult> {
  return pauseOrderChecksWhile(async () => {
    const { data } = order
    const number = orderNumberOf(channel, order)
    if (number)
      addPendingPayment(number, what)
    // Doesn't wait for the result if the user has left the page: the order is checked later, with the other pending
    // ones.
    const waitForResult: WaitForResult = async (timeoutMs = RESULT_TIMEOUT_MS) =>
      hasLeft?.() ? 'waiting' : withLoadingMask('支付中...', waitForPaymentOutcome(channel, number, timeoutMs))
    const result = channel === 'alipay'
      ? await payWithAlipay(data, number, waitForResult)
      : channel === 'wxpay' ? await payWithWechat(data, number, waitForResult) : await payWithCard(data, confirm, waitForResult)
    if (number && result.code === 200)
      completePaidOrder(number, hasLeft?.())
    return result
  })
}
