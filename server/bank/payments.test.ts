import type { TestServer } from '../testing'
import type { BankCard } from '@/wire/bank'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { PAID, RETURNED } from '@/wire/bank'
import { startTestServer } from '../testing'
import { moneyLinesOf, receiveMoney } from './payments'

let server: TestServer
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.end())

it('takes money for an order once, though its price has changed between two visits to the cashier', async () => {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: '13700009101', name: '安娜' })
  const phone = server.phone(token)
  const [early, late] = [await visit(300), await visit(368)]
  async function visit(payAmount: number): Promise<string> {
    const { data } = await phone.post('/qnlt/hotel/createAliPayOrder', { orderNo: 'H1', payAmount, paymentType: 'alipay' })
    return new URLSearchParams(data).get('order')!
  }
  receiveMoney(late)
  receiveMoney(early)
  expect(moneyLinesOf(user.id).map(({ type, sum }) => [type, sum])).toEqual([[PAID, '368.00'], [PAID, '300.00'], [RETURNED, '300.00']])
  const stranger = server.phone((await server.phone().post('/dev/signIn', { userId: 1 })).data.token)
  expect((await stranger.get(`/aliPay/orderState?mvrxOrderNo=${moneyLinesOf(user.id)[0].number}`)).message).toBe('订单不存在')
})

it('lets nobody pay with another user\'s bank card, change or remove it', async () => {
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
