import type { PaymentMethod, PaymentState } from '@/wire/bank'
import { watch } from 'vue'
import { isRefusedWith } from '@/api/client'
import { getPaymentState } from '@/api/payment'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { onPaymentResult } from './paymentResults'

declare module '@/store/cache' {
  interface StoredValues {
    /** Numbers of a user's orders whose payment result is still unknown */
    [payments: `${number}_payments`]: string[]
  }
}

declare module '@/frame/appEvents' {
  interface AppEvents {
    /**
     * The result of an order for which no page was waiting any more: it's paid, or was closed unpaid. `what` identifies
     * what was bought, as in `Bill`.
     */
    paymentSettled: { mvrxOrderNo: string, isPaid: boolean, what?: string }
  }
}

const NOT_FOUND = 404
const MAX_ORDERS = 200
const CHECK_INTERVAL_MS = 30_000

const key = () => `${useUser().user?.id ?? 0}_payments` as const
const pendingPayments = () => getItem(key()) ?? []
export const hasPendingPayments = () => pendingPayments().length > 0

/** The number of the latest order for each purchase, by `what` of its `Bill` */
const latestOrders = new Map<string, string>()

/**
 * Remembers an order as unpaid before the user goes to pay it. The app may be closed meanwhile, and checks the order
 * later.
 */
export function addPendingPayment(orderNumber: string, what?: string): void {
  setItem(key(), [...pendingPayments().filter(pendingNumber => pendingNumber !== orderNumber), orderNumber].slice(-MAX_ORDERS))
  if (what)
    latestOrders.set(what, orderNumber)
}

export const removePendingPayment = (orderNumber: string): void => setItem(key(), pendingPayments().filter(pendingNumber => pendingNumber !== orderNumber))

type State = PaymentState['state'] | 'unknown'

/**
 * Asks the server for the payment state of an order: "unknown" if the server doesn't know the order, undefined if the
 * request fails.
 */
export async function fetchPaymentState(orderNumber: string): Promise<State | undefined> {
  try {
    return (await getPaymentState(orderNumber)).data.state
  }
  catch (error) {
    return isRefusedWith(error, NOT_FOUND) ? 'unknown' : undefined
  }
}

export type OrderPaymentResult = 'paid' | 'failed' | 'waiting' | 'unknown'

/**
 * Returns the number of an earlier order for the same purchase that has been paid without the app noticing. Check this
 * before creating another order, so that nobody pays twice. `what` identifies the purchase, as in `Bill`.
 */
export async function findEarlierPaidOrder(what?: string): Promise<string | undefined> {
  const orderNumber = what && latestOrders.get(what)
  const isPending = !!orderNumber && pendingPayments().includes(orderNumber)
  return isPending && await fetchPaymentState(orderNumber) === 'paid' ? orderNumber : undefined
}

/**
 * Reports the final result of an order whose page no longer waits for it: tells the user about a success, and updates
 * pages that display the order.
 */
function announcePaymentResult(mvrxOrderNo: string, isPaid: boolean): void {
  if (isPaid)
    hint_text('支付成功', 'success')
  const [what] = [...latestOrders].find(([, number]) => number === mvrxOrderNo) ?? []
  emitAppEvent('paymentSettled', { mvrxOrderNo, isPaid, what })
}

/**
 * Stops checking an order that is paid. If the user has closed the payment page, the success is announced, because the
 * page that requested the payment takes it for cancelled.
 */
export function completePaidOrder(orderNumber: string, hasLeft = false): void {
  removePendingPayment(orderNumber)
  if (hasLeft)
    announcePaymentResult(orderNumber, true)
}

/** When to ask the server for a payment's result, counted from the user's return to the app */
const CHECK_DELAYS_MS = [0, 700, 1500, 3000, 6000, 10_000, 20_000, 30_000]

/**
 * Waits for the result of a payment, which the server sends by itself or returns on request. Asks for it at intervals,
 * when the app returns to the front, and when the network is back. Returns "waiting" after the timeout.
 */
export function waitForPaymentOutcome(channel: PaymentMethod, orderNumber: string | undefined, timeoutMs: number): Promise<OrderPaymentResult> {
  return new Promise((resolve) => {
    const cleanups: (() => void)[] = []
    const finish = (settled: OrderPaymentResult) => {
      cleanups.splice(0).forEach(stop => stop())
      resolve(settled)
    }
    async function check() {
      const state = orderNumber && await fetchPaymentState(orderNumber)
      if (state === 'paid')
        finish('paid')
      else if (state === 'failed' || state === 'expired')
        finish('failed')
      else if (state === 'unknown' && channel === 'alipay')
        finish('unknown')
    }
    const after = (ms: number, work: () => void) => {
      const timer = setTimeout(work, ms)
      cleanups.push(() => clearTimeout(timer))
    }
    cleanups.push(onPaymentResult(channel, orderNumber, isPaid => finish(isPaid ? 'paid' : 'failed')), onAppEvent('appShow', check), onAppEvent('networkBack', check))
    CHECK_DELAYS_MS.filter(ms => ms < timeoutMs).forEach(ms => after(ms, check))
    after(timeoutMs, () => finish('waiting'))
  })
}

let isChecking = false

/**
 * Asks the server about all pending orders. Reports those that are paid or closed, and drops those that the server
 * doesn't know.
 */
async function checkPendingPayments(): Promise<void> {
  if (isChecking || !useUser().token)
    return
  isChecking = true
  try {
    for (const mvrxOrderNo of pendingPayments()) {
      const state = await fetchPaymentState(mvrxOrderNo)
      // A failed order stays pending, because a late payment can still complete it.
      if (state !== 'paid' && state !== 'expired' && state !== 'unknown')
        continue
      removePendingPayment(mvrxOrderNo)
      if (state !== 'unknown')
        announcePaymentResult(mvrxOrderNo, state === 'paid')
    }
  }
  finally {
    isChecking = false
  }
}

let currentPayments = 0

/**
 * Suspends the checks of pending orders during `work`, in which a page waits for its own payment. Otherwise the result
 * would be reported twice.
 */
export async function pauseOrderChecksWhile<T>(work: () => Promise<T>): Promise<T> {
  currentPayments++
  try {
    return await work()
  }
  finally {
    currentPayments--
  }
}

export function startCheckingPendingPayments(): void {
  const checkUnlessPaying = () => void (currentPayments || checkPendingPayments())
  onAppEvent('appShow', checkUnlessPaying)
  onAppEvent('networkBack', checkUnlessPaying)
  // The server doesn't repeat results that it sent while the app was offline: asks for them.
  onAppEvent('channelConnected', checkUnlessPaying)
  onPaymentResult('wxpay', undefined, checkUnlessPaying)
  onPaymentResult('fastpay', undefined, checkUnlessPaying)
  setInterval(() => pendingPayments().length && checkUnlessPaying(), CHECK_INTERVAL_MS)
  watch(() => useUser().token, checkUnlessPaying, { immediate: true })
}
