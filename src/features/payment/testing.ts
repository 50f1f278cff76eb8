import type { Confirm } from './goPay'
import type { Reply } from '@/api/multipart'
import type { Request } from '@/api/send'
import type { Visit } from '@/platform/cashier'
import type { PayChannel } from '@/wire/bank'
import type { SocketPacket } from '@/wire/packet'
import type { CurrentUser } from '@/wire/user'
import { vi } from 'vitest'
import { watch } from 'vue'
import { solutionOf } from '../../../server/signIn/captcha'
import { sentCodes } from '../../../server/signIn/codes'

/** The same seed gives the same choices. */
export function choices(state: number) {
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
export type Choices = ReturnType<typeof choices>

/**
 * A way of paying that takes part in the test of faults: `trials/NAME/testing.ts` exports it as `trial`. It uses the
 * app's own modules, which it gets from the payer, for they are loaded anew with every start of the app.
 */
export interface Trial {
  /** One purchase, from the user's tap to what the page is told. It never ends when the app is closed meanwhile. */
  pay: (payer: Payer) => Promise<unknown>
  /** What must be true of a payer in the end, when everything has come that was under way */
  check: (payer: Payer) => unknown
}

/** What people do at a cashier, with how the payment app answers */
const WAYS: Record<string, Visit['outcome']> = { pay: 'paid', unheard: 'paid', late: 'left', cancel: 'cancelled', fail: 'failed' }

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
  results: await import('./results'),
  waiting: await import('./waiting'),
  news: await import('@/frame/news'),
  encryption: await import('@/common/account/encryption'),
  overlays: await import('@/frame/overlays'),
})
export type PayingApp = Awaited<ReturnType<typeof load>>

let starting: Promise<void> = Promise.resolve()

/** Somebody who buys with an app that may be closed at any moment; what the device keeps outlives it. */
export class Payer {
  app!: PayingApp
  /** Orders that the app has shown as paid */
  readonly shownPaid = new Set<string>()
  /** What a trial notes down about a payer */
  readonly notes: Record<string, number> = {}
  private readonly kept = new Map<string, string>()
  private close = () => {}

  constructor(readonly user: CurrentUser, token: string, readonly choices: Choices, private readonly origin: string) {
    this.kept.set('accessToken', JSON.stringify(token))
    this.kept.set('user', JSON.stringify(user))
  }

  private async cashier(order: string): Promise<Visit> {
    const way = this.choices.oneOf(Object.keys(WAYS))
    await fetch(`${this.origin}/dev/charge`, { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify({ order, way }) })
    // What a payment app says of a payment proves nothing.
    return { outcome: this.choices.chance(0.1) ? 'paid' : WAYS[way] }
  }

  /** Loads the app anew. One starts after the other: their modules must not mix. */
  start(): Promise<void> {
    this.close()
    const started = starting.then(() => this.load())
    starting = started
    return started
  }

  private async load(): Promise<void> {
    let isClosed = false
    this.close = () => void (isClosed = true)
    const ended = new Promise<never>(() => {})
    const unlessClosed = async (order: string): Promise<Visit> => isClosed ? ended : this.cashier(order)
    vi.resetModules()
    vi.doMock('@/platform/storage', () => ({
      getStorage: (key: string) => this.kept.has(key) ? JSON.parse(this.kept.get(key)!) : undefined,
      setStorage: (key: string, value: unknown) => isClosed || this.kept.set(key, JSON.stringify(value)),
      removeStorage: (key: string) => isClosed || this.kept.delete(key),
      storedKeys: () => [...this.kept.keys()],
    }))
    // A closed app asks nothing any more, and hears no answer.
    vi.doMock('@/api/send', async (load) => {
      const { send } = await load<typeof import('@/api/send')>()
      const unlessEnded = async (work: Promise<Reply>) => {
        const [done] = await Promise.allSettled([work])
        return isClosed ? ended : done.status === 'fulfilled' ? done.value : Promise.reject(done.reason)
      }
      return { send: (request: Request) => isClosed ? ended : unlessEnded(send(request)) }
    })
    vi.doMock('@/platform/cashier', () => ({
      payByAlipay: (order: string) => unlessClosed(new URLSearchParams(order).get('order')!),
      payByWechat: async (_: string, page: string) => ({ outcome: (await unlessClosed(page.split('order=')[1])).outcome === 'left' ? 'left' : 'paid' }),
    }))
    this.app = await load()
    this.app.pinia.setActivePinia(this.app.pinia.createPinia())
    this.app.waiting.followPayments()
    // Asked whether he wants two, he wants one.
    const { dialogs } = this.app.overlays
    watch(() => dialogs.at(0), dialog => dialog?.close(false))
    this.app.news.onNews('paymentSettled', ({ mvrxOrderNo, isPaid }) => isPaid && this.shownPaid.add(mvrxOrderNo))
  }

  hear = (packet: SocketPacket) => this.app.results.get_payment(packet)

  /** Asks for a code and types it; when no answer comes he turns back. */
  private confirm: Confirm = async (order) => {
    const { bankCard, captcha, payment } = this.app
    try {
      const card = (await payment.payConfigList(0, 1)).data!.find(({ payType }) => payType === 'fastpay')!.voList!.at(0)!
      const { id } = await captcha.getCaptcha()
      const captchaVerifyParam = await captcha.verifyCaptcha(id, solutionOf(id)!)
      await bankCard.messageTypeA2003({ ...order, telephone: card.phone, captchaVerifyParam, version: 1, cardId: card.id } as never)
      const { code } = sentCodes.findLast(({ telephone, purpose }) => purpose === 'quickPay' && telephone === card.phone)!
      await bankCard.messageTypeA2004(code, order.mvrxOrderNo)
      return 'confirmed'
    }
    catch (error) {
      return this.app.client.isRefusal(error) ? 'cancelled' : 'unsure'
    }
  }

  /** Pays an order as the payment sheet does, by a channel that is chosen at random. */
  async payOrder(order: (channel: PayChannel) => ReturnType<PayingApp['membership']['createOrder']>): Promise<void> {
    const { app } = this
    const channel = this.choices.oneOf(['alipay', 'wxpay', 'fastpay'] as const)
    const reply = await order(channel)
    const { code } = await app.goPay.go_pay(channel, reply, { confirm: this.confirm })
    if (code === 200)
      this.shownPaid.add(reply.mvrxOrderNo!)
  }
}
