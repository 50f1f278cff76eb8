import { Capacitor, registerPlugin } from '@capacitor/core'
import { siteinfo } from '@/config/siteinfo'
import { onPhone } from './shell'

/**
 * What came of a visit to a payment app. "missing": the phone has none, and nothing was asked of it; "left": the user is
 * back, and the app says nothing of the payment.
 */
export type CashierOutcome = 'paid' | 'failed' | 'cancelled' | 'missing' | 'left'

export interface Visit {
  outcome: CashierOutcome
  /** What the payment app says of a failure */
  record?: unknown
}

interface CashierPlugin {
  alipay: (given: { order: string }) => Promise<Visit>
  wechat: (given: { program: string, page: string }) => Promise<Visit>
  /** A service within the payment app */
  openAlipayProgram: (given: { id: string }) => Promise<Visit>
}

const NAME = 'Cashier'
/** Missing on phones that are built without the payment apps' services */
const plugin = Capacitor.isPluginAvailable(NAME) ? registerPlugin<CashierPlugin>(NAME) : undefined

let leave: ((visit: Visit) => void) | undefined

/** The user comes back by the back key. Answers whether he was away. */
export function leaveCashier(): boolean {
  const wasOpen = !!leave
  leave?.({ outcome: 'left' })
  return wasOpen
}

/** In a browser a page above the app plays the payment app. */
async function visitPage(app: string, query: string): Promise<Visit> {
  const address = `${siteinfo.cashierUrl}/${app}?${query}`
  const isThere = await fetch(address, { credentials: 'omit' }).then(({ ok }) => ok, () => false)
  if (!isThere)
    return { outcome: 'missing' }
  const frame = Object.assign(document.createElement('iframe'), { src: address, title: '收银台' })
  frame.style.cssText = 'position:absolute;inset:0;z-index:30000;width:100%;height:100%;border:0;background:#fff'
  const visit = await new Promise<Visit>((resolve) => {
    const hear = ({ source, data }: MessageEvent) => {
      if (source === frame.contentWindow && data?.source === 'mivora-cashier')
        leave?.({ outcome: data.outcome })
    }
    leave = (visit) => {
      leave = undefined
      window.removeEventListener('message', hear)
      resolve(visit)
    }
    window.addEventListener('message', hear)
    ;(document.querySelector('#app > .phone') ?? document.body).append(frame)
  })
  frame.remove()
  return visit
}

const visit = (work: ((plugin: CashierPlugin) => Promise<Visit>), app: string, query: string): Promise<Visit> =>
  onPhone ? plugin ? work(plugin) : Promise.resolve({ outcome: 'missing' }) : visitPage(app, query)

/** Pays an order by its text, which only the payment app reads. */
export const payByAlipay = (order: string) => visit(({ alipay }) => alipay({ order }), 'alipay', order)

/** Opens the page of a mini-program in which the order is paid. What came of it the server tells. */
export const payByWechat = (program: string, page: string) =>
  visit(({ wechat }) => wechat({ program, page }), 'wxpay', page.split('?')[1] ?? '')

export const openAlipayProgram = (id: string) => visit(({ openAlipayProgram }) => openAlipayProgram({ id }), 'alipay', `program=${id}`)
