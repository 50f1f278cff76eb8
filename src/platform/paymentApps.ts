import { Capacitor, registerPlugin } from '@capacitor/core'
import { siteinfo } from '@/config/siteinfo'
import { isNativeApp } from './platform'

/**
 * How the visit to a payment app ended. "missing": the app isn't installed, so nothing was paid; "left": the user came
 * back without a result, and may have paid.
 */
export type PaymentAppOutcome = 'paid' | 'failed' | 'cancelled' | 'missing' | 'left'

export interface PaymentAppResult {
  outcome: PaymentAppOutcome
  /** Details of a failure from the payment app */
  record?: unknown
}

interface PaymentAppPlugin {
  alipay: (given: { order: string }) => Promise<PaymentAppResult>
  wechat: (given: { program: string, page: string }) => Promise<PaymentAppResult>
  /** Opens a mini-program in the payment app. */
  openAlipayProgram: (given: { id: string }) => Promise<PaymentAppResult>
}

const NAME = 'Cashier'
/** The native plug-in; undefined in browsers and in apps built without the payment SDKs */
const plugin = Capacitor.isPluginAvailable(NAME) ? registerPlugin<PaymentAppPlugin>(NAME) : undefined

let finishPayment: ((visit: PaymentAppResult) => void) | undefined

/** Closes the simulated payment app when the back key was pressed. Returns whether it was open. */
export function closeSimulatedPaymentApp(): boolean {
  const wasOpen = !!finishPayment
  finishPayment?.({ outcome: 'left' })
  return wasOpen
}

/** Shows a page above the app that simulates a payment app, because browsers can't open real ones. */
async function openSimulatedApp(app: string, query: string): Promise<PaymentAppResult> {
  const address = `${siteinfo.cashierUrl}/${app}?${query}`
  const exists = await fetch(address, { credentials: 'omit' }).then(({ ok }) => ok, () => false)
  if (!exists)
    return { outcome: 'missing' }
  const frame = Object.assign(document.createElement('iframe'), { src: address, title: '收银台' })
  frame.style.cssText = 'position:absolute;inset:0;z-index:30000;width:100%;height:100%;border:0;background:#fff'
  const result = await new Promise<PaymentAppResult>((resolve) => {
    const onMessage = ({ source, data }: MessageEvent) => {
      if (source === frame.contentWindow && data?.source === 'mivora-cashier')
        finishPayment?.({ outcome: data.outcome })
    }
    finishPayment = (appResult) => {
      finishPayment = undefined
      window.removeEventListener('message', onMessage)
      resolve(appResult)
    }
    window.addEventListener('message', onMessage)
    ;(document.querySelector('#app > .phone') ?? document.body).append(frame)
  })
  frame.remove()
  return result
}

const openPaymentApp = (work: ((plugin: PaymentAppPlugin) => Promise<PaymentAppResult>), app: string, query: string): Promise<PaymentAppResult> =>
  isNativeApp ? plugin ? work(plugin) : Promise.resolve({ outcome: 'missing' }) : openSimulatedApp(app, query)

/**
 * Opens the payment app to pay an order, and returns what the app reports when the user comes back. `order` is a text
 * from the server that only the payment app can read.
 */
export const openAlipayPayment = (order: string) => openPaymentApp(({ alipay }) => alipay({ order }), 'alipay', order)

/** Opens the mini-program that pays the order in the payment app. Only the server knows whether the order was paid. */
export const openWechatMiniProgram = (program: string, page: string) =>
  openPaymentApp(({ wechat }) => wechat({ program, page }), 'wxpay', page.split('?')[1] ?? '')

export const openAlipayMiniProgram = (id: string) => openPaymentApp(({ openAlipayProgram }) => openAlipayProgram({ id }), 'alipay', `program=${id}`)
