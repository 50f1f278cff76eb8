import type { ConfirmCardPayment } from './goPay'
import type { HttpRequest } from '@/api/sendHttpRequest'
import type { RawResponse } from '@/api/sendMultipartRequest'
import type { PaymentAppResult } from '@/platform/paymentApps'
import type { PaymentMethod } from '@/wire/bank'
import type { SocketPacket } from '@/wire/packet'
import type { CurrentUser } from '@/wire/user'
import { vi } from 'vitest'
import { watch } from 'vue'
import { captchaSolutionOf } from '../../../server/signIn/captcha'
import { sentCodes } from '../../../server/signIn/codes'

/** Random decisions, reproducible by their seed */
export function createSeededRandom(state: number) {
  const random = () => {
    state = (state + 0x6D2B79F5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  return {
    random,
    chance: (share: number) => random() < share,
    oneOf: <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)],
  }
}
export type Random = ReturnType<typeof createSeededRandom>

/**
 * A kind of purchase that takes part in the fault test: `trials/NAME/testing.ts` exports it as `trial`. It must use the
 * modules in `payer.app`, because they're loaded again each time the simulated app starts.
 */
export interface PaymentTrial {
  /** Makes one purchase, from the tap to the result on the page. Never resolves if the app is closed meanwhile. */
  pay: (payer: Payer) => Promise<unknown>
  /** Checks a buyer's account at the end, when all delayed payments have arrived. */
  check: (payer: Payer) => unknown
}

/** What the simulated user does in the payment app, and what that app reports */
const PAYMENT_APP_REPORTS: Record<string, PaymentAppResult['outcome']> = { pay: 'paid', unheard: 'paid', late: 'left', cancel: 'cancelled', fail: 'failed' }

const load = async () => ({
  bankCard: await import('@/api/bankCard'),
  client: await import('@/api/client'),
  captcha: await import('@/api/captcha'),
  pinia: await import('pinia'),
  membership: await import('@/api/membership'),
  diamonds: await import('@/api/diamonds'),
  payment: await import('@/api/payment'),
  goodsPayment: await import('@/api/goodsPayment'),
  address: await import('@/api/shop/address'),
  order: await import('@/api/shop/order'),
  trains: await import('@/api/trains'),
  redPacket: await import('@/api/redPacket'),
  message: await import('@/api/message'),
  goPay: await import('./goPay'),
  results: await import('./paymentResults'),
  waiting: await import('./pendingPayments'),
  appEvents: await import('@/frame/appEvents'),
  encryption: await import('@/common/account/encryption'),
  overlays: await import('@/frame/overlays'),
})
export type AppModules = Awaited<ReturnType<typeof load>>

let starting: Promise<void> = Promise.resolve()

/** A simulated user whose app may be closed at any moment; its storage survives. */
export class Payer {
  app!: AppModules
  readonly shownPaid = new Set<string>()
  /** Values that a `PaymentTrial` stores during its purchases, for its `check` at the end */
  readonly notes: Record<string, number> = {}
  private readonly storage = new Map<string, string>()
  private close = () => {}

  constructor(readonly user: CurrentUser, token: string, readonly choices: Random, private readonly origin: string) {
    this.storage.set('accessToken', JSON.stringify(token))
    this.storage.set('user', JSON.stringify(user))
  }

  private async openPaymentApp(order: string): Promise<PaymentAppResult> {
    const way = this.choices.oneOf(Object.keys(PAYMENT_APP_REPORTS))
    await fetch(`${this.origin}/dev/charge`, { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify({ order, way }) })
    // Payment apps sometimes report a success that didn't happen.
    return { outcome: this.choices.chance(0.1) ? 'paid' : PAYMENT_APP_REPORTS[way] }
  }

  /** Starts the app again with new modules. Starts are queued, because their modules must not mix. */
  start(): Promise<void> {
    this.close()
    const started = starting.then(() => this.load())
    starting = started
    return started
  }

  private async load(): Promise<void> {
    let isClosed = false
    this.close = () => void (isClosed = true)
    const never = new Promise<never>(() => {})
    const unlessClosed = async (order: string): Promise<PaymentAppResult> => isClosed ? never : this.openPaymentApp(order)
    vi.resetModules()
    vi.doMock('@/platform/storage', () => ({
      getStoredValue: (key: string) => this.storage.has(key) ? JSON.parse(this.storage.get(key)!) : undefined,
      setStoredValue: (key: string, value: unknown) => isClosed || this.storage.set(key, JSON.stringify(value)),
      removeStoredValue: (key: string) => isClosed || this.storage.delete(key),
      listStoredKeys: () => [...this.storage.keys()],
    }))
    // A closed app sends no requests and receives no responses.
    vi.doMock('@/api/sendHttpRequest', async (load) => {
      const { sendHttpRequest } = await load<typeof import('@/api/sendHttpRequest')>()
      const unlessEnded = async (work: Promise<RawResponse>) => {
        const [done] = await Promise.allSettled([work])
        return isClosed ? never : done.status === 'fulfilled' ? done.value : Promise.reject(done.reason)
      }
      return { sendHttpRequest: (request: HttpRequest) => isClosed ? never : unlessEnded(sendHttpRequest(request)) }
    })
    vi.doMock('@/platform/paymentApps', () => ({
      openAlipayPayment: (order: string) => unlessClosed(new URLSearchParams(order).get('order')!),
      openWechatMiniProgram: async (_: string, page: string) => ({ outcome: (await unlessClosed(page.split('order=')[1])).outcome === 'left' ? 'left' : 'paid' }),
    }))
    this.app = await load()
    this.app.pinia.setActivePinia(this.app.pinia.createPinia())
    this.app.waiting.startCheckingPendingPayments()
    // The simulated user declines when asked whether to buy something a second time.
    const { dialogs } = this.app.overlays
    watch(() => dialogs.at(0), dialog => dialog?.close(false))
    this.app.appEvents.onAppEvent('paymentSettled', ({ mvrxOrderNo, isPaid }) => isPaid && this.shownPaid.add(mvrxOrderNo))
  }

  receive = (packet: SocketPacket) => this.app.results.get_payment(packet)

  /** Confirms a card payment with the code that the server sends to the user's phone. Gives up if a request fails. */
  private confirm: ConfirmCardPayment = async (order) => {
    const { bankCard, captcha, payment } = this.app
    try {
      const card = (await payment.payConfigList(0, 1)).data!.find(({ payType }) => payType === 'fastpay')!.voList!.at(0)!
      const { id } = await captcha.getCaptcha()
      const captchaVerifyParam = await captcha.submitCaptchaForToken(id, captchaSolutionOf(id)!)
      await bankCard.messageTypeA2003({ ...order, telephone: card.phone, captchaVerifyParam, version: 1, cardId: card.id } as never)
      const { code } = sentCodes.findLast(({ telephone, purpose }) => purpose === 'quickPay' && telephone === card.phone)!
      await bankCard.messageTypeA2004(code, order.mvrxOrderNo)
      return 'confirmed'
    }
    catch (error) {
      return this.app.client.isRefusal(error) ? 'cancelled' : 'unsure'
    }
  }

  /** Pays an order like the payment sheet does, by a random method. */
  async payOrder(order: (channel: PaymentMethod) => ReturnType<AppModules['membership']['createOrder']>): Promise<void> {
    const { app } = this
    const channel = this.choices.oneOf(['alipay', 'wxpay', 'fastpay'] as const)
    const reply = await order(channel)
    const { code } = await app.goPay.go_pay(channel, reply, { confirm: this.confirm })
    if (code === 200)
      this.shownPaid.add(reply.mvrxOrderNo!)
  }
}
