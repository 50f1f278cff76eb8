import type { TestServer } from '../testing'
import type { BankCard } from '@/wire/bank'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { PAYMENT_REFUNDED, PAYMENT_SUCCEEDED } from '@/wire/bank'
import { startTestServer } from '../testing'
import { acceptOrRefundPayment, endPaymentAttempt, moneyLogOf } from './payments'

let server: TestServer
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.close())

it('takes money for an order only once, even if its price changed between two attempts to pay', async () => {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: '13700009101', name: '安娜' })
  const phone = server.phone(token)
  const attempts = [await visit(300), await visit(368), await visit(368)]
  async function visit(payAmount: number): Promise<string> {
    const { data } = await phone.post('/qnlt/hotel/createAliPayOrder', { orderNo: 'H1', payAmount, paymentType: 'alipay' })
    return new URLSearchParams(data).get('order')!
  }
  attempts.forEach(secret => acceptOrRefundPayment(secret))
  expect(moneyLogOf(user.id).map(({ type, sum }) => [type, sum])).toEqual([[PAYMENT_SUCCEEDED, '300.00'], [PAYMENT_REFUNDED, '300.00'], [PAYMENT_SUCCEEDED, '368.00'], [PAYMENT_SUCCEEDED, '368.00'], [PAYMENT_REFUNDED, '368.00']])
  const stranger = server.phone((await server.phone().post('/dev/signIn', { userId: 1 })).data.token)
  expect((await stranger.get(`/aliPay/orderState?mvrxOrderNo=${moneyLogOf(user.id)[0].number}`)).message).toBe('订单不存在')
})

it('counts an order as failed only when the latest attempt to pay has failed', async () => {
  const phone = server.phone((await server.phone().post('/dev/signIn', { userId: 2 })).data.token)
  const attempt = async () => {
    const { data, mvrxOrderNo } = await phone.post('/qnlt/hotel/createAliPayOrder', { orderNo: 'H3', payAmount: 300, paymentType: 'alipay' }) as any
    return { secret: new URLSearchParams(data).get('order')!, readState: async () => (await phone.get(`/aliPay/orderState?mvrxOrderNo=${mvrxOrderNo}`)).data.state }
  }
  const [abandoned, latest] = [await attempt(), await attempt()]
  endPaymentAttempt(abandoned.secret, 'failed')
  expect(await latest.readState()).toBe('waiting')
  endPaymentAttempt(latest.secret, 'failed')
  expect(await latest.readState()).toBe('failed')
})

it('lets nobody pay with, change or remove another user\'s bank card', async () => {
  const [owner, other] = await Promise.all(['13700009102', '13700009103'].map(async (telephone) => {
    const { data: { user, token } } = await server.phone().post('/dev/user', { telephone })
    return { id: user.id, phone: server.phone(token) }
  }))
  await owner.phone.post('/dev/purse', { userId: owner.id, card: '6220000000001234' })
  const cards = async () => (await owner.phone.get<BankCard[]>('/ankCard/getAllBankCards')).data
  const [card] = await cards()
  const order = await other.phone.post('/qnlt/hotel/createAliPayOrder', { orderNo: 'H2', payAmount: 300, paymentType: 'fastpay' })
  const replies = await Promise.all([
    other.phone.post('/fastPay/messageType/A2003', { ...JSON.parse(order.data), cardId: card.id }),
    other.phone.get(`/ankCard/setDefaultCard?id=${card.id}`),
    other.phone.get(`/ankCard/removeBankCard?id=${card.id}`),
  ])
  expect(replies.map(({ message }) => message)).toEqual(Array.from({ length: 3 }, () => '银行卡不存在'))
  expect(await cards()).toEqual([card])
})
