/*
 * Tests memberships from order to expiry, and who can find or see telephone numbers. The tests
 * share one server, started before the first and closed after the last, so users created in one
 * still exist in the next; each new user therefore gets a different number. Time passes only
 * through `advanceClock`, and payments are made by handing the order from the payment string to
 * `acceptOrRefundPayment`.
 */
import type { TestServer } from '../testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { DAY_MS } from '@/common/time/time'
import { PAYMENT_DEADLINE_MS } from '@/wire/bank'
import { advanceClock } from '../clock'
import { startTestServer } from '../testing'
import { linkedPartnerOf, membershipDaysLeft } from '../world/partners'
import { users } from '../world/people'
import { addMembershipDays } from './membership'
import { acceptOrRefundPayment } from './payments'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

it('counts down the days of a membership, and removes the badge when it ends', async () => {
  const { data: { user } } = await server.phone().post('/dev/user', { telephone: '13700000001', points: 0 })
  // The badge is stored on the user while the days come from the account, so reading both shows
  // whether the badge was updated when the membership ended.
  const days = () => [membershipDaysLeft(linkedPartnerOf('kvt', user.id)), users.get(user.id)!.isVip]
  addMembershipDays(user.id, 30)
  expect(days()).toEqual([30, true])
  advanceClock(DAY_MS)
  expect(days()).toEqual([29, true])
  // Renewed before its end, a membership is extended; after its end, a new one starts now.
  addMembershipDays(user.id, 30)
  // The renewal makes 29 + 30 = 59 days, of which 29 remain after 30 have passed.
  advanceClock(30 * DAY_MS)
  expect(days()).toEqual([29, true])
  // Wearing the members' skin lets the test see it replaced by `classics` at the end.
  users.change(user.id, { theme: 'vip' })
  advanceClock(40 * DAY_MS)
  expect(days()).toEqual([0, false])
  expect(users.get(user.id)!.theme).toBe('classics')
  // The old membership ended 11 days ago. Counted from that end, only 19 days would be left
  // instead of 30.
  addMembershipDays(user.id, 30)
  expect(days()).toEqual([30, true])
})

it('reveals the telephone numbers of a paid order only, and only those that the payer entered', async () => {
  const friend = users.get(4)!
  const me = server.phone((await server.phone().post('/dev/signIn', { userId: 3 })).data.token)
  // This lookup, by the number without its first three digits, is what lets the payer see the
  // friend's number later. User 5 is ordered for without a lookup, so that number must be missing
  // from the list.
  expect((await me.get(`/kvt/rechargeUserInfo?userPhone=${friend.telephone.slice(3)}`)).data.uid).toBe(friend.id)
  const { data: { data: [{ id: mealId, payPrice }] } } = await me.get('/kvt/getKvtPriceList')
  const order = await me.post('/kvt/batchCreateOrder', { kvtOrderList: [3, friend.id, 5].map(uid => ({ uid, mealId })), payAmountTotal: payPrice * 3, paymentType: 'alipay' }) as any
  const numbers = async () => (await me.get(`/orderAmountLog/getOrderVipPhone?mvrxOrderNo=${order.mvrxOrderNo}`)).data.phoneList
  expect(await numbers()).toEqual([])
  acceptOrRefundPayment(new URLSearchParams(order.data.data).get('order')!)
  expect(await numbers()).toEqual(['13800000003', '13800000004'])
})

it('finds users who hide their telephone number only for their friends and for themselves', async () => {
  const add = async (telephone: string, friends: number[] = []) => (await server.phone().post('/dev/user', { telephone, points: 0, friends })).data
  const hidden = await add('13700010001')
  const find = async (token: string, telephone: string) => (await server.phone(token).get(`/kvt/rechargeUserInfo?userPhone=${telephone}`)).message
  const [friend, stranger] = [await add('13700010002', [hidden.user.id]), await add('13700010003')]
  await server.phone(hidden.token).get('/friend/setPhoneAdd')
  expect([await find(hidden.token, '13700010001'), await find(friend.token, '13700010001')]).toEqual(['', ''])
  // The last number belongs to no user created here. Equal messages mean that a stranger can't
  // tell a hidden number from an unknown one.
  expect(await find(stranger.token, '13700010001')).toBe(await find(stranger.token, '13700010009'))
})

it('gives the full time to pay when a membership is ordered again', async () => {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: '13700000002', points: 0 })
  const phone = server.phone(token)
  const { data: { data: [{ id: mealId }] } } = await phone.get('/kvt/getKvtPriceList')
  const order = async () => (await phone.post('/kvt/createOrder', { mealId, paymentType: 'alipay' })).data.data
  await order()
  // The second order is placed one second before the first one's deadline and paid one second
  // before its own. Had it kept the first deadline, the payment would come far too late.
  advanceClock(PAYMENT_DEADLINE_MS - 1000)
  const latest = await order()
  advanceClock(PAYMENT_DEADLINE_MS - 1000)
  acceptOrRefundPayment(new URLSearchParams(latest).get('order')!)
  expect(users.get(user.id)!.isVip).toBe(true)
})
