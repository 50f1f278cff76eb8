import type { PayChannel, PaymentState } from '@/wire/bank'
import { watch } from 'vue'
import { refusedWith } from '@/api/client'
import { getPaymentState } from '@/api/payment'
import { onNews, raise } from '@/frame/news'
import { hint_text } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { hearResult } from './results'

declare module '@/store/cache' {
  interface Stored {
    /** Orders of a user of which nobody knows yet whether they were paid */
    [payments: `${number}_payments`]: string[]
  }
}

declare module '@/frame/news' {
  interface News {
    /** An order that had been left waiting is paid, or never will be. `what` it was for, where its bill named it */
    paymentSettled: { mvrxOrderNo: string, isPaid: boolean, what?: string }
  }
}

const UNKNOWN = 404
const MOST = 200
const ASK_AGAIN_MS = 30_000

const key = () => `${useUser().user?.id ?? 0}_payments` as const
const kept = () => getItem(key()) ?? []
export const isAnyWaiting = () => kept().length > 0

/** The last order for each thing that is bought, as its bill names it */
const lastFor = new Map<string, string>()

/** Written before the user goes to pay: the app may end meanwhile. */
export function remember(number: string, what?: string): void {
  setItem(key(), [...kept().filter(one => one !== number), number].slice(-MOST))
  if (what)
    lastFor.set(what, number)
}

export const forget = (number: string): void => setItem(key(), kept().filter(one => one !== number))

type State = PaymentState['state'] | 'unknown'

/** How the server sees an order; "unknown" when it can't tell, nothing when no answer came. */
export async function stateOf(number: string): Promise<State | undefined> {
  try {
    return (await getPaymentState(number)).data.state
  }
  catch (error) {
    return refusedWith(error, UNKNOWN) ? 'unknown' : undefined
  }
}

export type Settled = 'paid' | 'failed' | 'waiting' | 'unknown'

/** Whoever buys the same again may have paid for it meanwhile, without hearing of it. */
export async function isPaidByNow(what?: string): Promise<boolean> {
  const number = what && lastFor.get(what)
  if (!number || !kept().includes(number) || await stateOf(number) !== 'paid')
    return false
  forget(number)
  return true
}

/** Nobody waits for it any more: the user reads it, and whoever shows the order hears of it. */
export function tellSettled(mvrxOrderNo: string, isPaid: boolean): void {
  forget(mvrxOrderNo)
  if (isPaid)
    hint_text('支付成功', 'success')
  const [what] = [...lastFor].find(([, number]) => number === mvrxOrderNo) ?? []
  raise('paymentSettled', { mvrxOrderNo, isPaid, what })
}

/** When the server is asked, after the user has come back */
const ASKED_AFTER_MS = [0, 700, 1500, 3000, 6000, 10_000, 20_000, 30_000]

/**
 * Waits until the server has said what came of an order: by the channel, or when asked. It is asked at once, when the
 * app comes back to the front or to the network, and now and then. After `patience` the order is still waiting.
 */
export function untilSettled(channel: PayChannel, number: string | undefined, patience: number): Promise<Settled> {
  return new Promise((resolve) => {
    const ends: (() => void)[] = []
    const end = (settled: Settled) => {
      ends.splice(0).forEach(stop => stop())
      resolve(settled)
    }
    async function ask() {
      const state = number && await stateOf(number)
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
    ends.push(hearResult(channel, number, isPaid => end(isPaid ? 'paid' : 'failed')), onNews('appShow', ask), onNews('networkBack', ask))
    ASKED_AFTER_MS.filter(ms => ms < patience).forEach(ms => after(ms, ask))
    after(patience, () => end('waiting'))
  })
}

let busy = false

/** Looks after the orders that were left waiting. */
async function lookAfter(): Promise<void> {
  if (busy || !useUser().token)
    return
  busy = true
  try {
    for (const mvrxOrderNo of kept()) {
      const state = await stateOf(mvrxOrderNo)
      // One that failed can still be paid, by money that comes late.
      if (state !== 'paid' && state !== 'expired' && state !== 'unknown')
        continue
      if (state === 'unknown')
        forget(mvrxOrderNo)
      else
        tellSettled(mvrxOrderNo, state === 'paid')
    }
  }
  finally {
    busy = false
  }
}

let underWay = 0

/** Nobody else tells of an order while its own page waits for it. */
export async function whilePaying<T>(work: () => Promise<T>): Promise<T> {
  underWay++
  try {
    return await work()
  }
  finally {
    underWay--
  }
}

export function followPayments(): void {
  const look = () => void (underWay || lookAfter())
  onNews('appShow', look)
  onNews('networkBack', look)
  // What was settled while no line stood, nobody else tells.
  onNews('channelStands', look)
  hearResult('wxpay', undefined, look)
  hearResult('fastpay', undefined, look)
  setInterval(() => kept().length && look(), ASK_AGAIN_MS)
  watch(() => useUser().token, look, { immediate: true })
}
