import type { Settled } from './waiting'
import type { OrderReply, PayChannel } from '@/wire/bank'
import { readJson } from '@/common/json'
import { readFields } from '@/common/read'
import { hint_text, whileLoading } from '@/frame/overlays'
import { payByAlipay, payByWechat } from '@/platform/cashier'
import { hearResult } from './results'
import { forget, remember, stateOf, tellSettled, untilSettled, whilePaying } from './waiting'

/**
 * 200 paid; 400 the channel didn't start, and nothing was paid; 500 failed or refused; 202 the server doesn't know yet.
 * 410: the order is closed, and what was paid for it all the same goes back. 0: the user went back to choose again.
 */
export interface PayResult {
  code: 200 | 202 | 400 | 410 | 500 | 0
  msg: string
}

/** What the code of a card payment is asked for with */
export type QuickPayOrder = Record<string, unknown> & { mvrxOrderNo: string }
/**
 * Lets the user confirm a payment by card. "unsure": he turned back after a code whose answer got lost. `known` ends the
 * question: the server has told what came of it.
 */
export type Confirm = (order: QuickPayOrder, known: AbortSignal) => Promise<'confirmed' | 'unsure' | 'cancelled'>

const NAMES = { alipay: '支付宝支付', wxpay: '微信支付', fastpay: 'Orvane支付', jlAlipay: '' } as const
const PATIENCE_MS = 30_000
/** Who comes back from a cashier without a result has probably not paid. */
const SHORT_PATIENCE_MS = 6000

const paid = (channel: PayChannel): PayResult => ({ code: 200, msg: `${NAMES[channel]}成功` })

/** Money that comes when an order is closed hasn't failed: it goes back. */
async function failed(channel: PayChannel, number: string | undefined, detail = ''): Promise<PayResult> {
  if (number && await stateOf(number) === 'expired')
    return { code: 410, msg: '订单已取消' }
  hint_text(`${NAMES[channel]}失败`)
  return { code: 500, msg: `${NAMES[channel]}失败${detail}` }
}

function notStarted(channel: PayChannel): PayResult {
  const msg = `调起${NAMES[channel]}失败`
  hint_text(msg)
  return { code: 400, msg }
}

/** Waits until the server has said what came of the order. */
type Wait = (patience?: number) => Promise<Settled>

async function resultOf(channel: PayChannel, number: string | undefined, settled: Settled): Promise<PayResult> {
  if (settled === 'waiting')
    return { code: 202, msg: '' }
  return settled === 'failed' ? failed(channel, number) : paid(channel)
}

async function byAlipay(order: string, number: string | undefined, untilKnown: Wait): Promise<PayResult> {
  const { outcome, record } = await payByAlipay(order)
  if (outcome === 'missing')
    return notStarted('alipay')
  // Without its number nobody can be asked about an order.
  if (outcome === 'paid' && !number)
    return paid('alipay')
  if (outcome === 'paid')
    return resultOf('alipay', number, await untilKnown())
  // What the payment app calls a failure may have come through all the same.
  const settled = number ? await untilKnown(outcome === 'left' ? SHORT_PATIENCE_MS : 1000) : 'failed'
  if (settled === 'paid' || (settled === 'waiting' && outcome === 'left'))
    return resultOf('alipay', number, settled)
  return failed('alipay', number, `:${JSON.stringify(record ?? { outcome })}`)
}

async function byWechat(order: string, number: string | undefined, untilKnown: Wait): Promise<PayResult> {
  const { ghId = '', cashierUrl = '' } = readFields(order, { ghId: 'text', cashierUrl: 'text' }) ?? {}
  // The result may come while the user is still away.
  let early: boolean | undefined
  const stop = hearResult('wxpay', number, isPaid => early = isPaid)
  const { outcome } = await payByWechat(ghId, cashierUrl)
  stop()
  if (outcome === 'missing')
    return notStarted('wxpay')
  if (early !== undefined)
    return resultOf('wxpay', number, early ? 'paid' : 'failed')
  return resultOf('wxpay', number, await untilKnown(outcome === 'left' ? SHORT_PATIENCE_MS : PATIENCE_MS))
}

async function byCard(order: string, confirm: Confirm, untilKnown: Wait): Promise<PayResult> {
  const record = readJson<QuickPayOrder>(order)
  if (!record?.mvrxOrderNo)
    return notStarted('fastpay')
  // The card may be charged although the answer to its code got lost.
  const known = new AbortController()
  let early: boolean | undefined
  const stop = hearResult('fastpay', record.mvrxOrderNo, (isPaid) => {
    early = isPaid
    known.abort()
  })
  const answer = await confirm(record, known.signal)
  stop()
  if (early !== undefined)
    return resultOf('fastpay', record.mvrxOrderNo, early ? 'paid' : 'failed')
  if (answer === 'cancelled')
    return { code: 0, msg: '' }
  return resultOf('fastpay', record.mvrxOrderNo, await untilKnown(answer === 'unsure' ? SHORT_PATIENCE_MS : PATIENCE_MS))
}

export interface Payer {
  confirm: Confirm
  /** The user waits no more: he is told of a success by the way. */
  hasLeft?: () => boolean
  /** As the bill names it */
  what?: string
}

/** The number under which the server answers for an order, where it names one */
export const orderNumberOf = (channel: PayChannel, { data, mvrxOrderNo }: OrderReply): string | undefined =>
  mvrxOrderNo || (channel === 'fastpay' ? readFields(data, { mvrxOrderNo: 'text' })?.mvrxOrderNo : undefined)

/** Runs a channel with the reply that created the order. Only the server says that something is paid. */
export function go_pay(channel: PayChannel, order: OrderReply, { confirm, hasLeft, what }: Payer): Promise<PayResult> {
  return whilePaying(async () => {
    const { data } = order
    const number = orderNumberOf(channel, order)
    if (number)
      remember(number, what)
    // Whoever has left isn't kept waiting: the order is looked after with the others.
    const untilKnown: Wait = async (patience = PATIENCE_MS) =>
      hasLeft?.() ? 'waiting' : whileLoading('支付中...', untilSettled(channel, number, patience))
    const result = channel === 'alipay'
      ? await byAlipay(data, number, untilKnown)
      : channel === 'wxpay' ? await byWechat(data, number, untilKnown) : await byCard(data, confirm, untilKnown)
    if (number && result.code === 200)
      hasLeft?.() ? tellSettled(number, true) : forget(number)
    return result
  })
}
