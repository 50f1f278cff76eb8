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
    /** A user's orders whose payment result is still unknown */
    [payments: `${number}_payments`]: string[]
  }
}

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** An order that was left pending is paid, or has finally failed. `what`: as named in its bill */
    paymentSettled: { mvrxOrderNo: string, isPaid: boolean, what?: string }
  }
}

const NOT_FOUND = 404
const MAX_ORDERS = 200
const CHECK_INTERVAL_MS = 30_000

const key = () => `${useUser().user?.id ?? 0}_payments` as const
const pendingOrders = () => getItem(key()) ?? []
export const hasPendingOrders = () => pendingOrders().length > 0

/** The latest order for each purchase, by the `what` of its bill */
const latestOrders = new Map<string, string>()

/** Saves an order as pending before the user goes to pay, because the app may be closed meanwhile. */
export function addPendingOrder(orderNumber: string, what?: string): void {
  setItem(key(), [...pendingOrders().filter(one => one !== orderNumber), orderNumber].slice(-MAX_ORDERS))
  if (what)
    latestOrders.set(what, orderNumber)
}

export const removePendingOrder = (orderNumber: string): void => setItem(key(), pendingOrders().filter(one => one !== orderNumber))

type State = PaymentState['state'] | 'unknown'

/** Asks the server for an order's state: "unknown" if the server doesn't know the order, undefined without a response. */
export async function fetchPaymentState(orderNumber: string): Promise<State | undefined> {
  try {
    return (await getPaymentState(orderNumber)).data.state
  }
  catch (error) {
    return isRefusedWith(error, NOT_FOUND) ? 'unknown' : undefined
  }
}

export type OrderPaymentResult = 'paid' | 'failed' | 'waiting' | 'unknown'

/** Whether an earlier order for the same purchase was paid without the user noticing, so that nobody pays twice. */
export async function wasPaidMeanwhile(what?: string): Promise<boolean> {
  const orderNumber = what && latestOrders.get(what)
  if (!orderNumber || !pendingOrders().includes(orderNumber) || await fetchPaymentState(orderNumber) !== 'paid')
    return false
  removePendingOrder(orderNumber)
  return true
}

/**
 * Reports the result of an order whose page no longer waits for it: shows a success to the user, and updates pages that
 * display the order.
 */
export function reportPaymentOutcome(mvrxOrderNo: string, isPaid: boolean): void {
  removePendingOrder(mvrxOrderNo)
  if (isPaid)
    hint_text('支付成功', 'success')
  const [what] = [...latestOrders].find(([, number]) => number === mvrxOrderNo) ?? []
  emitAppEvent('paymentSettled', { mvrxOrderNo, isPaid, what })
}

/** Delays after which the server is asked for the result, counted from the user's return */
const CHECK_DELAYS_MS = [0, 700, 1500, 3000, 6000, 10_000, 20_000, 30_000]

/**
 * Waits for the result of an order, which the server sends or returns on request. Asks when the app returns to the
 * front, when the network is back, and at intervals. Returns 'waiting' after the timeout.
 */
export function waitForPaymentOutcome(channel: PaymentMethod, orderNumber: string | undefined, timeoutMs: number): Promise<OrderPaymentResult> {
  return new Promise((resolve) => {
    const ends: (() => void)[] = []
    const end = (settled: OrderPaymentResult) => {
      ends.splice(0).forEach(stop => stop())
      resolve(settled)
    }
    async function check() {
      const state = orderNumber && await fetchPaymentState(orderNumber)
      if (state === 'paid')
        end('paid')
      else if (state === 'failed' || state === 'expired')
        end('failed')
      else if (state === 'unknown' && channel === 'alipay')
        end('unknown')
    }
    const after = (ms: number, work: () => void) => {
      const timer = setTimeout(work, ms)
      ends.push(() => clearTimeout(timer))
    }
    ends.push(onPaymentResult(channel, orderNumber, isPaid => end(isPaid ? 'paid' : 'failed')), onAppEvent('appShow', check), onAppEvent('networkBack', check))
    CHECK_DELAYS_MS.filter(ms => ms < timeoutMs).forEach(ms => after(ms, check))
    after(timeoutMs, () => end('waiting'))
  })
}

let isChecking = false

/** Checks all pending orders, and reports those that are paid or closed. */
async function checkPendingOrders(): Promise<void> {
  if (isChecking || !useUser().token)
    return
  isChecking = true
  try {
    for (const mvrxOrderNo of pendingOrders()) {
      const state = await fetchPaymentState(mvrxOrderNo)
      // A failed order stays pending, because a late payment can still complete it.
      if (state !== 'paid' && state !== 'expired' && state !== 'unknown')
        continue
      if (state === 'unknown')
        removePendingOrder(mvrxOrderNo)
      else
        reportPaymentOutcome(mvrxOrderNo, state === 'paid')
    }
  }
  finally {
    isChecking = false
  }
}

let currentPayments = 0

/** Suspends the checks of pending orders while a page waits for its own payment, so that the result isn't reported twice. */
export async function pauseOrderChecksWhile<T>(work: () => Promise<T>): Promise<T> {
  currentPayments++
  try {
    return await work()
  }
  finally {
    currentPayments--
  }
}

export function startCheckingPendingOrders(): void {
  const checkUnlessPaying = () => void (currentPayments || checkPendingOrders())
  onAppEvent('appShow', checkUnlessPaying)
  onAppEvent('networkBack', checkUnlessPaying)
  // Results sent while the app was offline aren't repeated.
  onAppEvent('channelConnected', checkUnlessPaying)
  onPaymentResult('wxpay', undefined, checkUnlessPaying)
  onPaymentResult('fastpay', undefined, checkUnlessPaying)
  setInterval(() => pendingOrders().length && checkUnlessPaying(), CHECK_INTERVAL_MS)
  watch(() => useUser().token, checkUnlessPaying, { immediate: true })
}
