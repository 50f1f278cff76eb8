import type { TestServer } from '../testing'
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
